/*
 * Turns the reason why a cast has no split into text; the switch has no default, so unlisted
 * values get the "not checked" message.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/SplitCastResult.h>

std::string VARNEX::SplitCastDiagnostic::toString() const
{
    switch (reason) {
    case UnsupportedClient: return "Unsupported client provided to the cast oracle";
    case SelectionFailed: return "Error determining split cast type";
    case NotSplit: return "Cast is done in one step, without a split";
    case NotChecked: break;
    }
    return "Cast has not been checked for splitability yet";
}

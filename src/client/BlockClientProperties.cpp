/*
 * Packs a block's identification and its overflow counters into records for the host, with the
 * counters nested as one field of the block's record.
 */
#include <ktvarnex/client/BlockClientProperties.h>

#include "client/hostRecord.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktplatform/unicode.h>

namespace IRInstrumentation {

cxArrayPtr BlockClientProperties::packageOverflowLogs() const
{
    HostRecord counts;
    // The counters are passed as doubles, which represent integers exactly up to 2^53.
    counts.add("OverflowOccurred", double(overflows));
    counts.add("SaturationOccurred", double(saturations));
    counts.add("DivisionByZeroOccurred", double(divisionsByZero));
    return counts.buildOrThrow();
}

cxArrayPtr BlockClientProperties::packageData() const
{
    HostRecord record;
    record.add("BlockIdentifier", blockIdentifier);
    record.add("Path", path);
    record.add("ModelReferencePath", modelReferencePath);
    record.add("ElementName", scl::string::cvt_ustring_string(elementName));
    record.add("DataTypeName", dataTypeName);
    // The nested record is built first, so an exception from it ends the packaging before the
    // outer record is built.
    record.add("OverflowLogs", packageOverflowLogs());
    return record.buildOrThrow();
}

} // namespace IRInstrumentation

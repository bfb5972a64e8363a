#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <boost/property_tree/exceptions.hpp>

#include <filesystem>
#include <fstream>
#include <unistd.h>

// The second case lacks its inputs: the exception reaches the caller by its type. The first case goes into a mock
// block.
static const Check ruleCases("rule cases", [] {
    const auto path = std::filesystem::temp_directory_path() / ("harness_check" + std::to_string(getpid()) + ".json");
    std::ofstream(path) << R"([{"rule_inputs": {"port_inputs": [{"dt": "sfix16_En8"}]}, "rnd": "Zero", "ov": "wrap"},
                               {"rnd": "Zero"}])";
    std::list<FiDatatypeRulesTest::testcase_t> cases;
    bool hasThrown = false;
    try {
        FiDatatypeRulesTest::load_test_data(path, &cases);
    } catch (boost::property_tree::ptree_bad_path const&) {
        hasThrown = true;
    }
    std::filesystem::remove(path);
    if (!hasThrown || cases.size() != 1) return false;

    const auto block = getMock_GenericBlock_Instance_plat64x(std::vector{cases.front().port_inputs.at(0).dt});
    return block->toString().find("fixpt(1, 16, 1, -8, 0)") != std::string::npos;
});

// The three kinds of parameter are instances of a template, compiled into the library.
static const Check mockGain("mock gain", [] {
    using namespace DatatypeRules;
    Mock_GainBlock gain(std::make_shared<ErrorReportingClient>());
    gain.setGainParameterValue(2.5);
    Mock_ParameterValue<double> real;
    real.setValue(0, 0, 2.5);
    return gain.getParameterValue()->doubles == real.getValueCx()->doubles &&
           Mock_ParameterValue<std::complex<double>>(1.0).getValueCx()->isComplex &&
           Mock_ParameterValue<int>(3).getValueCx()->classId == cxINT32_CLASS;
});

// Both sides of a sum of random halves agree.
static const Check randomHalves("random halves", [] {
    using namespace VARNEX::testTools::HalfFloatTestTools;
    const auto halves = VARNEX::FixptRandomizerTestTools::getIntegerValues<unsigned long>(2, 0, 0x7BFF, 1);
    return testAddOperation(halves[0], halves[1]) == baseline::baselineAddOperation(halves[0], halves[1]);
});

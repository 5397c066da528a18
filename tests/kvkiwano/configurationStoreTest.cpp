/*
 * Reads device attributes from a simulated configuration store and checks how the use of the store
 * is ended. The simulation keeps the devices, refuses chosen requests and logs the steps that
 * reach it. A configuration is opened through a scope, whose destructor runs the closing steps and
 * reports into the status it was given. The status must therefore outlive the scope, and results
 * of the closing are read after its block.
 */
#include "kvkiwano/configurationStore.h"

#include "fixtures/simulation.h"

namespace
{

using namespace nKVDVC100;
using namespace nKVMRX100;

TEST(StoreAttribute, turnsTheResultsOfTheStoreIntoStatusCodes)
{
    tTestSimulation simulation;
    // Property 7 is the only one stored, so a look-up of 8 below meets a missing property.
    const tGUID guid = simulation.addDevice({.name = "rack", .productID = 0x7739, .properties = {{7, 70}}}).guid;
    tStatus2 status;
    const tDVHConfigurationScope configuration(tDVHConfiguration::initialize({}, 0, status),
                                               tDVHConfigurationScope::finalizeOnly, status);
    IcfsObjectEZPtr rack;
    configuration->getStorage().getObject(guid, rack);
    // A status of its own, preloaded with the code, keeps one failed read from disturbing the
    // next.
    const auto read = [](const IcfsObjectEZPtr& device, uint32_t id, int32_t code = 0) {
        tStatus2 own;
        report(own, code);
        const uint32_t value = getDVHAttributeU32(device, id, own);
        return std::pair(value, own.code());
    };

    EXPECT_EQ(read(rack, storeProperty::productID), std::pair(0x7739u, 0));
    // A held warning lets the read go on and survives it; with the held error in the next line the
    // value is 0 and the error stays.
    EXPECT_EQ(read(rack, 7, 5), std::pair(70u, 5));
    EXPECT_EQ(read(rack, 7, -5), std::pair(0u, -5));
    EXPECT_EQ(read(rack, 8, 5), std::pair(0u, -50401));
    EXPECT_EQ(read({}, 7), std::pair(0u, -50004));
    simulation.refuse(tRequest::storeLookUp, 1, storeResult::objectNotFound);
    EXPECT_EQ(read(rack, 7), std::pair(0u, storeResult::objectNotFound));
}

TEST(ConfigurationScope, endsItsUseWhateverFailsAndKeepsTheFirstError)
{
    using tSteps = std::vector<std::string>;
    const tSteps both{"revertConfiguration", "finalize"};
    const struct
    {
        tDVHConfigurationScope::tEnding ending;
        int32_t held, first, second;
        tSteps steps;
        int32_t code;
    } cases[] = {
        {tDVHConfigurationScope::finalizeOnly, 0, 0, 0, {"finalize"}, 0},
        {tDVHConfigurationScope::revertAndFinalize, 0, -1, -2, both, -1},
        {tDVHConfigurationScope::revertAndFinalize, 5, 0, -2, both, -2},
        {tDVHConfigurationScope::revertAndFinalize, -5, -1, -2, both, -5},
    };
    for (const auto& [ending, held, first, second, steps, code] : cases)
    {
        tTestSimulation simulation;
        tStatus2 status;
        {
            const tDVHConfigurationScope scope(tDVHConfiguration::initialize({}, 0, status), ending, status);
            // A scope without a configuration must add no step, so the expected logs name each
            // closing step once.
            const tDVHConfigurationScope empty(nullptr, ending, status);
            // The held code is reported after initialize has run on a clean status, and clearing
            // the log then leaves just the closing steps in it.
            report(status, held);
            simulation.clearLog();
            // The refusals meet the closing steps in order: with 5 held, 0 lets the first pass and
            // the second leaves -2, while -1 and then -2 leave -1.
            simulation.refuse(tRequest::storeLookUp, 1, first);
            simulation.refuse(tRequest::storeLookUp, 2, second);
        }
        tSteps taken;
        for (const auto& entry : simulation.log()) taken.push_back(entry.name);
        EXPECT_EQ(taken, steps);
        EXPECT_EQ(status.code(), code);
    }
}

}

// One module, mod1, whose driver a test starts as the framework does.
#pragma once

#include "fixtures/refusedAllocations.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tTestChassis.h"
#include "fixtures/tasks.h"

struct tStartedModule : tTestBench
{
    using tTestBench::tTestBench;

    // Null after a failure.
    nKVRTL120::iDriverClient* start()
    {
        nKVRTL120::tDriverBroker::startDriver(module.guid, status);
        client = createClientOf(module, status);
        if (client) client->start(status);
        return status.isError() ? nullptr : client.get();
    }
    template <class Interface> Interface* ask()
    {
        if (!client) client = createClientOf(module, status);
        return client ? nKVRTL120::interfaceOf<Interface>(*client, status) : nullptr;
    }
    int32_t takeCode() { return std::exchange(status, {}).code(); }

    // Those to primitives, as "SPI:1 Batch:491", without the EEPROM's. Empties the log.
    std::string takeOperations()
    {
        std::string text;
        for (const nSimulation::tLogEntry& entry : log(tRequest::primitiveOperation))
        {
            std::string name = entry.target.substr(entry.target.rfind(':') + 2);
            for (const std::string part : {"KMODCartridge", "KMODChassis", "Tandem", "Primitive", "Supervisor"})
                if (const size_t place = name.find(part); place != name.npos) name.erase(place, part.size());
            if (name != "EEPROM") text += (text.empty() ? "" : " ") + name + ":" + std::to_string(entry.code);
        }
        clearLog();
        return text;
    }

    // The work has to end with the code of any request or allocation that is refused, and leave nothing behind.
    template <class Work> void expectAnyRefusalReported(Work work)
    {
        const auto flow = [&] {
            work();
            client = nullptr;
            return takeCode();
        };
        expectEveryFailureReported(*this, {tRequest::primitiveOperation, tRequest::runtimeStep, tRequest::storeLookUp},
                                   flow);
    }

    nSimulation::tDevice& module = device("mod1");
    nSimulation::tBytes& eeprom = module.states.get<nSimulation::tEEPROM>().bytes;
    tStatus2 status;
    std::unique_ptr<nKVRTL120::iDriverClient> client;
};

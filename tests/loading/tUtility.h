// A utility that has opened the library, on a computer with a chassis "rack" and a module "mod1". When the test ends
// the library is unloaded, and nothing may be left behind.
#pragma once

#include "fixtures/products.h"
#include "fixtures/simulation.h"
#include "kvmior/talsa/skmod/exports.h"
#include "numbers/statuses.h"
#include "os/tPlugIn.h"
#include "simulatedProducts.h"

// The export of that name, found as a utility finds it.
#define EXPORTED(name) find<decltype(::name)>(#name)

// A plain text with its storage.
template <class Plain> struct tStored : Plain
{
    using tUnits = std::basic_string<std::remove_pointer_t<decltype(Plain::begin)>>;

    explicit tStored(tUnits text) : units(std::move(text))
    {
        this->begin = units.data();
        this->end = units.data() + units.size();
        this->allocationFailed = false;
        this->endOfStorage = this->end + 1;
    }
    tStored(const tStored&) = delete;

    tUnits units;
};

class tUtility : public testing::Test
{
protected:
    template <class Function> Function* find(const char* name)
    {
        void* found = library->findExport(name);
        if (!found) throw std::runtime_error(std::string(name) + " isn't exported");
        return reinterpret_cast<Function*>(found);
    }

    static tPlainGUID guidOf(const nSimulation::tDevice& device) { return std::bit_cast<tPlainGUID>(device.guid); }

    // Leaves the record clear.
    int32_t takeCode() { return std::exchange(status, {}).code; }

    // Runs the flow on a newly loaded library with each request, and then each allocation, refused in turn.
    template <class Flow> void expectNothingLeftAfterAnyRefusal(std::initializer_list<tRequest> kinds, Flow flow)
    {
        const auto run = [&] {
            const int32_t code = flow();
            library.emplace(LIBRARY_PATH);
            return code;
        };
        for (const tRequest kind : kinds)
            simulation.refuseEachInTurn(kind, run, [&](const nSimulation::tLogEntry& refused, int32_t code) {
                if (!isDropped(refused))
                {
                    EXPECT_EQ(code, scriptedRefusal);
                }
                simulation.expectClean();
            });
        for (uint32_t n = 1;; ++n)
        {
            nAllocationScript::refuse(n);
            const int32_t code = run();
            const bool refused = !nAllocationScript::isRefusalPending();
            nAllocationScript::refuse(0);
            if (!refused) break;
            // A teardown that gets no memory has nobody to tell.
            EXPECT_TRUE(code == statuses::outOfMemory || code == 0) << "allocation " << n << ": " << code;
            simulation.expectClean();
        }
    }

    // The requests whose failure a caller doesn't hear of.
    std::function<bool(const nSimulation::tLogEntry&)> isDropped = [](const auto&) { return false; };

    tTestSimulation simulation;
    std::optional<tPlugIn> library{LIBRARY_PATH};
    nSimulation::tDevice& rack = addChassis(simulation, productNamed("kMOD-Q123"), "rack");
    nSimulation::tDevice& module = addModule(simulation, rack, 0, productNamed("kMOD-Q142"), "mod1");
    tPlainStatus status;
};

// The simulated devices of one run, with their drivers, as the framework would keep them; and what is printed of them.
#pragma once

#include "kvfwku/driverInterfaces.h"
#include "options.h"
#include "simulatedProducts.h"

#include <cstdio>

class tSession
{
public:
    struct tDriver
    {
        const nSimulation::tDevice* device;
        std::unique_ptr<nKVRTL120::iDriverClient> client;
    };

    // The library must be loaded. Throws tWrongArguments.
    explicit tSession(const tOptions&);
    ~tSession();

    void start(tStatus2&);
    // Also under an error. It is one when something is left behind.
    void shutDown(tStatus2&);

    // Prints the title, does the work, and prints what that answers. With the log its control operations come between.
    void step(const std::string& title, tStatus2&, const std::function<std::string()>& work);
    void print(const std::string&) const;

    // What the steps from now on are about: a device, or the channels of a task.
    void setSubject(const std::string& kind, const std::string& name);
    // As a row, of the first step that has failed.
    const std::string& subjectOfFailure() const { return _subject; }

    nSimulation::tSimulation simulation;
    // Each chassis, then its modules.
    std::vector<tDriver> drivers;

private:
    void printDevices();
    void printControlOperations() const;
    void stopDrivers(tStatus2&);

    const std::vector<const nKVMRX100::tProductDescriptor*> _products;
    const bool _log;
    std::string _subject;
    FILE* const _out;
};

// The commands.
void show(tSession&, tStatus2&);
void calibrate(tSession&, tStatus2&);
void read(tSession&, tOptions, tStatus2&);
void write(tSession&, const tOptions&, tStatus2&);

// The simulated devices of one run with their drivers, as the framework would keep them, and what is printed of them.
#pragma once

#include "kvfwku/driverInterfaces.h"
#include "options.h"
#include "products.h"

#include <cstdio>

// Starts a driver for each device, and lets a command work with them step by step. Each step prints its title and its
// outcome.
class tSession
{
public:
    struct tDriver
    {
        const nSimulation::tDevice* device;
        std::unique_ptr<nKVRTL120::iDriverClient> client;
    };

    // Throws `tWrongArguments` for products that don't exist. The library must be loaded.
    explicit tSession(const tOptions&);
    ~tSession();

    // Adds the devices and starts their drivers.
    void start(tStatus2&);
    // Stops the drivers, also under an error. It is an error when anything is left behind.
    void shutDown(tStatus2&);

    // Prints the title, does the work, and prints the text that it answers. With --log, the control operations that it
    // caused come between. Does nothing under an error.
    void step(const std::string& title, tStatus2&, const std::function<std::string()>& work);
    void print(const std::string&) const;

    // Tells what the steps from now on are about: a device, or the channels of a task. The explanation of an error
    // names it.
    void setSubject(const std::string& kind, const std::string& name);
    // Answers that as a row, for the first step that has failed.
    const std::string& subjectOfFailure() const { return _subject; }

    nSimulation::tSimulation simulation;
    // Each chassis is followed by its modules.
    std::vector<tDriver> drivers;

private:
    void printDevices();
    void printControlOperations() const;
    void stopDrivers(tStatus2&);

    const std::vector<tBenchProduct> _products;
    const bool _log;
    std::string _subject;
    // Standard error when the values go to standard output as a table.
    FILE* const _out;
};

// The commands of run-task, each in a file of its own name. They do nothing under an error.
void show(tSession&, tStatus2&);
void calibrate(tSession&, tStatus2&);
void read(tSession&, tOptions, tStatus2&);
void write(tSession&, const tOptions&, tStatus2&);

// The command "calibrate". It lets each module drift, reads a known voltage, has the module calibrate itself, and reads
// again.
#include "analogSignals.h"
#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/tTask.h"
#include "kvfwku/tDriverBroker.h"
#include "tSession.h"
#include "texts.h"

using nKVCLB100::iCalibrationManager;
using nKVCLB100::iCalibrationManagerBroker;

namespace
{

// The signal, the errors and both readings all use this input, so a module that is demonstrated
// needs a channel of this name.
constexpr char input[] = "ai0";
constexpr double knownVolts = 7.5;
// The errors that each module gets.
constexpr nSimulation::tConverterErrors drift{.gain = 0.02, .offset = 40};

// Reads a single value through a task that lives only for this call, so the readings before and
// after calibration share no task.
std::string readKnownVoltage(const std::string& channel, tStatus2& status)
{
    nKVEXL200::tTask task;
    task.createChannels(widened(channel), status);
    double volts = 0;
    task.read({&volts, 1}, 10, status);
    // The release gets a separate status, so that an error from the read doesn't stand in its way.
    withOwnStatus(status, [&](tStatus2& own) { task.unreserve(own); });
    return row("fed in", rounded(knownVolts) + " V") + row("came back", rounded(volts, 5) + " V");
}

// The fed-in voltage stays constant from the first step on, so that the two readings can be
// compared. The order matters: the drift has to be in place before the first reading, and the
// calibration has to lie between the two.
void demonstrate(tSession& session, nSimulation::tDevice& module, iCalibrationManager& manager, tStatus2& status)
{
    const std::string channel = module.name + "/" + input;
    session.step("Letting " + module.name + " drift", status, [&] {
        nSimulation::setSignal(module, input, nSimulation::constant(knownVolts));
        nSimulation::setConverterErrors(module, input, drift);
        return row("gain error", rounded(100 * drift.gain) + " %") +
               row("offset error", rounded(drift.offset) + " codes");
    });
    session.step("Reading " + channel + " before", status, [&] { return readKnownVoltage(channel, status); });
    session.step("Self-calibration of " + module.name, status, [&] {
        constexpr uint32_t ofSelfCalibration = 0;
        manager.selfCalibrate(status);
        return row("stored, at", rounded(manager.getCalibrationTemperature(ofSelfCalibration, status)) + " °C");
    });
    session.step("Reading " + channel + " after", status, [&] { return readKnownVoltage(channel, status); });
}

}

void calibrate(tSession& session, tStatus2& status)
{
    for (const tSession::tDriver& driver : session.drivers)
    {
        // Once the status holds an error, the remaining drivers are passed over.
        if (status.isError() || driver.device->kind == nSimulation::tDeviceKind::chassis) continue;
        nSimulation::tDevice& module = *session.simulation.findDevice(driver.device->guid);
        session.setSubject("device", module.name);
        auto* broker = nKVRTL120::interfaceOf<iCalibrationManagerBroker>(*driver.client, status);
        iCalibrationManager* manager = broker ? broker->createCalibrationManager(status) : nullptr;
        // The status is tested again below so that an error on the way to the manager isn't
        // presented as a lack of calibration support.
        if (manager && manager->isSelfCalibrationSupported(status))
            demonstrate(session, module, *manager, status);
        else if (!status.isError())
        {
            session.print("\n" + module.name + ", a " + textOf(findBenchProduct(module.productID, status)) +
                          ", can't calibrate itself.\n");
            report(status, statuses::calibrationNotSupported);
        }
        // This runs after both branches. A manager can only have come from a broker, so the broker
        // isn't null here.
        if (manager) broker->destroyCalibrationManager(status);
    }
}

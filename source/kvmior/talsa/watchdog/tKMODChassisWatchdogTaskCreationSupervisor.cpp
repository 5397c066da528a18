// Teaches a watchdog the states that outputs and lines take when it expires. Short tasks write these states while the
// watchdog listens, and the chassis keeps their messages for later in place of passing them on.
#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/tTask.h"
#include "kvkiwano/configurationStore.h"
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/watchdogRecords.h"
#include "kvmior/tSupervisor.h"
#include "kvmiorlp/findModuleProduct.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"
#include "numbers/values.h"

using namespace nKVEXL200;

namespace nKVMRX100
{
namespace
{

constexpr double writeTimeoutSeconds = 10;

using tRecord = tKMODChassisWatchdogTaskCreationSettings;
using tNames = tVector<tCaseInsensitiveWString>;

// The catalogue's facts about the module of an analog output.
const tModuleAOCaps* outputCapsOf(tWideView channel, bool byVariant, tStatus2& status)
{
    tCaseInsensitiveWString module, rest;
    nKVTAI100::parseNameToComponentsW(channel, module, rest, status);
    const tDVHConfigurationScope hardware(nKVDVC100::tDVHConfiguration::initialize({}, 0, status),
                                          tDVHConfigurationScope::finalizeOnly, status);
    if (!hardware) return nullptr;
    const nKVDVC100::tDeviceConfiguration& devices = hardware->getDeviceConfiguration();
    const uint32_t id = devices.getProductNumber(devices.getDeviceGuidByDeviceIdentifier(module, status), status);
    const tProductDescriptor* product = findModuleProduct(id, byVariant, status);
    if (!product || !product->aoCaps.module) report(status, statuses::missingObject);
    return status.isError() ? nullptr : product->aoCaps.module;
}

// Adds each output to the task, with the whole range of its module.
void addOutputs(tTask& task, const tNames& names, int32_t usage, bool byVariant, tStatus2& status)
{
    for (const tCaseInsensitiveWString& name : names)
    {
        if (status.isError()) return;
        tStatus2 creation;
        task.createChannels(name, {values::channelType::analogOutput, usage}, creation);
        if (creation.code() == statuses::deviceNotFound)
            report(status, statuses::physicalChannelNotFound).item(reportItem::channelName, name);
        status.merge(creation);
        if (status.isError()) return;

        // The task has taken the blanks off the name.
        const tCaseInsensitiveWString& created = task.channels().back()->name;
        const tModuleAOCaps* caps = outputCapsOf(created, byVariant, status);
        if (!caps) return;
        task.setAttribute(onChannels(created), attributes::aoMaximum, caps->outputLimits.high, status);
        task.setAttribute(onChannels(created), attributes::aoMinimum, caps->outputLimits.low, status);
    }
}

void addLines(tTask& task, const tNames& names, tStatus2& status)
{
    for (const tCaseInsensitiveWString& name : names)
        task.createChannels(name, {.type = values::channelType::digitalOutput, .asOneChannel = true}, status);
}

// Has the task write its one scan. The watchdog knows the states by the time the task stops, so what fails from then on
// doesn't count.
void runOnce(tTask& task, const tVector<double>& scan, tStatus2& status)
{
    checkAllocation(scan, status);
    task.setAttribute(onTiming(), attributes::watchdogTaskFlag, 0u, status);
    task.reserve(status);
    task.start(status);
    if (!scan.empty() && task.write(scan, writeTimeoutSeconds, status) != 1) report(status, statuses::internalFault);
}

void writeOutputs(const tRecord& record, tStatus2& status)
{
    if (status.isError() || (record.voltageChannels.empty() && record.currentChannels.empty())) return;
    tTask task;
    const bool byVariant = record.usesParentProductDescriptor != 0;
    addOutputs(task, record.voltageChannels, values::usageTypeAO::voltage, byVariant, status);
    addOutputs(task, record.currentChannels, values::usageTypeAO::current, byVariant, status);
    task.setAttribute(onTiming(), attributes::useOutputControllerOnDemand, 1u, status);
    tVector<double> scan;
    scan.appendAll({record.voltages.data(), record.voltageChannels.size()});
    scan.appendAll({record.currents.data(), record.currentChannels.size()});
    runOnce(task, scan, status);
}

// Only a single task refuses to have a line twice, but lines that are switched off and lines with a level take two.
void checkLinesAreNamedOnce(const tRecord& record, tStatus2& status)
{
    tTask task;
    addLines(task, record.tristatedLines, status);
    addLines(task, record.digitalLines, status);
}

void tristateLines(const tRecord& record, tStatus2& status)
{
    if (status.isError() || record.tristatedLines.empty()) return;
    checkLinesAreNamedOnce(record, status);
    tTask task;
    addLines(task, record.tristatedLines, status);
    task.setAttribute(onChannels(), attributes::tristate, 1u, status);
    runOnce(task, {}, status);
}

void writeLines(const tRecord& record, tStatus2& status)
{
    if (status.isError() || record.digitalLines.empty()) return;
    tTask task;
    addLines(task, record.digitalLines, status);
    tVector<double> scan;
    for (size_t i = 0; i < record.digitalLines.size(); ++i) scan.append(record.digitalValues[i]);
    runOnce(task, scan, status);
}

class tKMODChassisWatchdogTaskCreationSupervisor final : public tSupervisor<tRecord>
{
public:
    static inline tClassKey<tKMODChassisWatchdogTaskCreationSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tKMODChassisWatchdogTaskCreationSupervisor() : tSupervisor({.goesDownUnderError = true}) {}

    // Under an error there is nothing to teach, but the watchdog still has to stop listening.
    void configure(tStatus2& status) override
    {
        status.isError() ? endListening(status) : tSupervisor::configure(status);
    }

private:
    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _watchdog = provider.getPrimitiveSupervisor(_settings().watchdogPrimitiveID, status);
    }

    void _onUnbind(tStatus2&) override { _watchdog = nullptr; }

    // The order is that of the watchdog's protocol: it begins to listen, hears the states, and stops listening.
    void _onConfigure(tStatus2& status) override
    {
        const tRecord& record = _settings();
        tellPrimitive(_watchdog, {controls::primitive::beginOutputStates}, status);
        checkAllocation(record, status);
        if (record.voltages.size() < record.voltageChannels.size() ||
            record.currents.size() < record.currentChannels.size() ||
            record.digitalValues.size() < record.digitalLines.size())
            report(status, statuses::internalFault);
        writeOutputs(record, status);
        tristateLines(record, status);
        writeLines(record, status);
        endListening(status);
    }

    void endListening(tStatus2& status)
    {
        withOwnStatus(status,
                      [&](tStatus2& own) { tellPrimitive(_watchdog, {controls::primitive::endOutputStates}, own); });
    }

    iPrimitiveSupervisor* _watchdog = nullptr;
};

const tRegistration<tKMODChassisWatchdogTaskCreationSupervisor> registration{
    "nKVMRX100::tKMODChassisWatchdogTaskCreationSupervisor"};

}
}

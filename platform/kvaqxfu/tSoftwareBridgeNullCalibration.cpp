// The plain null of bridges: one scan of the task, with the bridges at rest, gives their initial voltages. It takes
// what a front end measures for the bridge's output per volt of excitation.
#include "kvaqxfu/iBridgeNullCalibration.h"
#include "kvaqxfu/tTask.h"

using namespace nKVEXL200;

namespace nKVCLB100
{
namespace
{

constexpr double timeoutSeconds = 10;

// Takes one scan of all channels, and leaves the task in the state in which it was.
tVector<double> measureOnce(tTask& task, tStatus2& status)
{
    // The scan would be missing from the user's.
    if (task.isRunning()) report(status, statuses::attributeReadOnly);
    tVector<double> scan;
    scan.resize(task.channels().size());
    if (!checkAllocation(scan, status)) return {};

    const tSampleForm before = task.setSampleForm(tSampleForm::measured);
    task.read(scan, timeoutSeconds, status);
    task.setSampleForm(before);
    withOwnStatus(status, [&](tStatus2& own) { task.stop(own); });
    return scan;
}

// The excitation in volts. The user may have told another for scaling, which then counts.
double excitationOf(tTask& task, const tAttributeScope& channel, tStatus2& status)
{
    const iAttribute* forScaling = task.findAttribute(channel, attributes::excitationValueForScaling, status);
    const bool isGiven = forScaling && forScaling->state != attributeState::installedDefault;
    const uint32_t id = isGiven ? attributes::excitationValueForScaling : attributes::excitationValue;
    return task.getAttribute(channel, id, status).convertTo<double>(status);
}

class tSoftwareBridgeNullCalibration final : public iBridgeNullCalibration
{
public:
    static inline tClassKey<tSoftwareBridgeNullCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iBridgeNullCalibration>(this, key); }

    void performBridgeNull(tObject& object, std::span<const tCaseInsensitiveWString> names, tStatus2& status) override
    {
        tTask* task = castTo<tTask>(&object, status);
        if (status.isError()) return;
        // All have to be bridges of the task before any is changed.
        for (const tCaseInsensitiveWString& name : names)
            task->findAttribute(onChannels(name), attributes::initialBridgeVoltage, status);

        const tVector<double> ratios = measureOnce(*task, status);
        for (size_t i = 0; i < ratios.size() && !status.isError(); ++i)
        {
            const tCaseInsensitiveWString& name = task->channels()[i]->name;
            if (std::ranges::count(names, name) == 0) continue;
            const double volts = ratios[i] * excitationOf(*task, onChannels(name), status);
            task->setAttribute(onChannels(name), attributes::initialBridgeVoltage, volts, status);
        }
    }
};

const tRegistration<tSoftwareBridgeNullCalibration> registration{"nKVCLB100::tSoftwareBridgeNullCalibration"};

}
}

// The current by which a module detects an open thermocouple drops a voltage across the leads, which spoils the
// reading. The user starts this calibration to take it out. A task of its own reads each channel with that current and
// without, and the difference becomes the lead offset of the user's channel.
#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/tTask.h"
#include "kvkiwano/tTimerTimeout.h"
#include "kvkiwano/textConversions.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVEXL200;
using nKVCLB110::iThermocoupleLeadOffsetNullingCalibration;

namespace nKVMEX100
{
namespace
{

using tNames = tVector<tCaseInsensitiveWString>;

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tThermocoupleLeadOffsetNullingCalibration";
constexpr uint64_t settlingMilliseconds = 6000;
constexpr double timeoutSeconds = 10;

// Makes a voltage channel for each wanted channel of the user's task. The answer has the user's names of these, in the
// order in which they will be read.
tNames createNullingChannels(tTask& nulling, tTask& user, std::span<const tCaseInsensitiveWString> wanted,
                             tStatus2& status)
{
    if (wanted.empty()) report(status, statuses::noChannels, sourceFile, 341);
    tNames names;
    for (const tTaskChannels::tChannel* channel : user.channels())
    {
        const auto mentions = std::ranges::count(wanted, channel->name);
        if (mentions == 0 || status.isError()) continue;
        if (mentions > 1)
            report(status, statuses::channelNamedTwice, sourceFile, 333)
                .header(reportItem::newChannelName)
                .item(reportItem::otherChannelName, channel->name);
        const auto physical = user.getAttribute(onChannels(channel->name), attributes::physicalChannelName, status);
        nulling.createChannels(physical.convertTo<tCaseInsensitiveWString>(status),
                               {.type = values::channelType::analogInput, .usage = values::usageTypeAI::voltage},
                               status);
        names.append(channel->name);
    }
    checkAllocation(names, status, sourceFile, 363);
    return names;
}

// Switches the current on or off, waits until the inputs have settled, and reads one scan. The task is left running.
tVector<double> readSettled(tTask& nulling, bool withCurrent, uint32_t line, tStatus2& status)
{
    nulling.setAttributeWhereOffered(attributes::leadOffsetSwitch, uint32_t{withCurrent}, status);
    nulling.start(status);
    tVector<double> scan;
    scan.resize(nulling.channels().size());
    if (!checkAllocation(scan, status, sourceFile, 388)) return {};
    nKVKIWANO_1_0::tTimerTimeout(settlingMilliseconds, status).waitForExpiration(status);
    if (nulling.read(scan, timeoutSeconds, status) != 1) report(status, statuses::sampleMissing, sourceFile, line);
    return scan;
}

// While the current flows, the module reports open thermocouples. These have no offset to measure, so the calibration
// fails and names them.
void checkNoneIsReported(tTask& nulling, tStatus2& status)
{
    if (nulling.getAttribute(anywhere, attributes::aiStatus11Reported, status).convertTo<uint32_t>(status) == 0) return;
    const auto names = nulling.getAttribute(anywhere, attributes::aiStatus11Channels, status).convertTo<tNames>(status);
    tCaseInsensitiveWString list;
    for (const tCaseInsensitiveWString& name : names)
    {
        if (!list.empty()) list.append(u", ");
        list.append(name);
    }
    checkAllocation(list, status);
    report(status, statuses::channelsFailedNulling, sourceFile, 491)
        .item(names.size() == 1 ? reportItem::otherChannelName : reportItem::channelNames, list);
}

class tThermocoupleLeadOffsetNullingCalibration final : public iThermocoupleLeadOffsetNullingCalibration
{
public:
    static inline tClassKey<tThermocoupleLeadOffsetNullingCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iThermocoupleLeadOffsetNullingCalibration>(this, key);
    }

    void performLeadOffsetNulling(tObject& task, std::span<const tCaseInsensitiveWString> wanted,
                                  tStatus2& status) override
    {
        tTask* user = castTo<tTask>(&task, status);
        if (status.isError()) return;
        tCaseInsensitiveWString wideHost;
        tNarrowString host;
        user->getHostName(wideHost, status);
        nKVMRX100::convertWideToMultiByte(wideHost, host, status);

        tTask nulling(host);
        const tNames names = createNullingChannels(nulling, *user, wanted, status);
        nulling.setAttributeWhereOffered(attributes::autoZeroMode, values::autoZeroMode::none, status);
        nulling.setAttributeWhereOffered(attributes::adcTimingMode, values::adcTimingMode::timingMode5, status);
        const tVector<double> withCurrent = readSettled(nulling, true, 146, status);
        checkNoneIsReported(nulling, status);
        nulling.stop(status);
        const tVector<double> without = readSettled(nulling, false, 181, status);
        nulling.stop(status);

        for (size_t i = 0; i < names.size() && !status.isError(); ++i)
            user->setAttribute(onChannels(names[i]), attributes::leadOffset, withCurrent[i] - without[i], status);
        withOwnStatus(status, [&](tStatus2& own) { nulling.unreserve(own); });
    }
};

const tRegistration<tThermocoupleLeadOffsetNullingCalibration> registration{
    "nKVMEX100::tThermocoupleLeadOffsetNullingCalibration"};

}
}

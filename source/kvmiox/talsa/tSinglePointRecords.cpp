/*
 * Sets up the pair of records through which a hardware-timed single point passes between the
 * driver and the user's process, and makes the unique names by which the parts find each other.
 * initialize writes the same names into both records, and commit then hands both to the task,
 * after the owner has filled the rest of the controller's settings. Input and output share this
 * code and differ by isInput. The number conversion and the check for a remote host are helpers
 * that stand apart from the records.
 */
#include "kvmiox/talsa/tSinglePointRecords.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"

#include <cmath>

using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{

nKVMRX100::tWord128 convertDoubleToFixed128(double value)
{
    __extension__ using tBits = unsigned __int128;
    const double magnitude = std::abs(value);
    constexpr tBits smallest = tBits{1} << 127;
    // The limits come first and stay unless the value fits. In two's complement 2^127 is the bit
    // pattern of the smallest number, and one less is the largest.
    tBits bits = std::signbit(value) ? smallest : smallest - 1;
    // NaN fails this comparison, as do infinity and all from 2^63 up. So does -2^63, but the
    // smallest value is just that number.
    if (magnitude < 0x1p63)
    {
        // The factor 2^64 changes only the exponent, so nothing is lost before the cast cuts. The
        // sign is applied after the cut, which is why negative values are cut towards zero too.
        bits = static_cast<tBits>(magnitude * 0x1p64);
        if (value < 0) bits = -bits;
    }

    nKVMRX100::tWord128 fixed;
    // The lowest word comes first: 1.5 gives 0, 0x80000000, 1, 0.
    for (uint32_t& word : fixed.words) word = static_cast<uint32_t>(std::exchange(bits, bits >> 32));
    return fixed;
}

tNarrowString uniqueSupervisorName(tNarrowView className, tStatus2& status)
{
    tNarrowString name = tNarrowString::joined({className, "//", tGUID::createNew(status).toString().data()});
    checkAllocation(name, status);
    return name;
}

tNarrowString uniqueWaitObjectName(tStatus2& status)
{
    return uniqueSupervisorName("nKVMRX100::tWFNSCSupervisor", status);
}

void refuseSinglePointOnRemoteHost(const tExpertContext& context, tStatus2& status)
{
    nKVEXL200::iTaskFacade& task = *context.task;
    if (status.isError() || !task.isRemoteHost(status)) return;

    tCaseInsensitiveWString host;
    // The name of the host has a status of its own. If it can't be got, the report only lacks that
    // line and still says notSupported.
    tStatus2 naming;
    task.getHostName(host, naming);
    nKVDIAG100::tReport explanation = report(status, statuses::notSupported);
    explanation.conflictingAttribute(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
    if (checkAllocation(host, naming)) explanation.header(reportItem::hostHeader).item(reportItem::hostName, host);
}

template <class Controller>
void tSinglePointRecords<Controller>::initialize(const tExpertContext& context, const char* controllerSupervisor,
                                                 int32_t resourceIndex, uint32_t timingControllerID,
                                                 const tNarrowString& waitObjectName, tStatus2& status)
{
    if (status.isError()) return;
    using namespace nKVMRX100::resourceNames;
    nKVMRX100::tHWTSPUserControllerSettings& user = _user.settings;
    controller.initialize(*context.task, tEnvironmentID::kernelMode(), controllerSupervisor, status);
    controller.settings.resource.assign(context.chassis, isInput ? inputHWTSPController : outputHWTSPController,
                                        resourceIndex, status);
    _user.initialize(*context.task, tEnvironmentID::userMode(),
                     isInput ? +user.inputSupervisorName : +user.outputSupervisorName, status);

    nKVMRX100::tHWTSPLink& link = controller.settings.link;
    link.simulated = context.simulated;
    link.timingID = timingControllerID;
    link.waitSupervisorName = waitObjectName;
    // Made once and copied to the user's record below. A second call would give another name, and
    // the two sides wouldn't meet.
    link.streamSupervisorName = uniqueSupervisorName(
        isInput ? tNarrowView("nKVMRX100::tInputSupervisor") : tNarrowView("nKVMRX100::tOutputSupervisor"), status);
    user.isInput = isInput;
    user.waitObjectName = waitObjectName;
    (isInput ? user.inputStreamName : user.outputStreamName) = link.streamSupervisorName;
    controller.settings.checkStatus(status);
    user.checkStatus(status);
}

template <class Controller> void tSinglePointRecords<Controller>::commit(tStatus2& status)
{
    controller.commit(status);
    _user.commit(status);
}

template <class Controller> void tSinglePointRecords<Controller>::release(tStatus2& status)
{
    if (status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) { controller.uncommit(own); });
    withOwnStatus(status, [&](tStatus2& own) { _user.uncommit(own); });
}

template <class Controller>
void tSinglePointRecords<Controller>::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // The user's side has nothing to start: it only hands on what the controller has.
    if (step == tStep::commit || step == tStep::uncommit)
        addInTurn(step, list, status, controller, _user);
    else
        addOperation(list, controller, step, status);
}

// Points at the user's record and not at the controller's, because the task reads or writes in the
// user's process.
template <class Controller> nKVEXS200::tTerminal tSinglePointRecords<Controller>::terminal(uint32_t scanBytes) const
{
    using enum nKVEXS200::tStreamFlavor;
    return {tEnvironmentID::userMode(), scanBytes, getUserID(), isInput ? input : output};
}

// The members are defined in this file only, so the types that others may use have to be
// instantiated here. isInput takes a type other than the input controller for output.
template class tSinglePointRecords<nKVMRX100::tInputHWTSPControllerSettings>;
template class tSinglePointRecords<nKVMRX100::tOutputHWTSPControllerSettings>;

}

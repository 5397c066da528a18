/*
 * Tells the merger of a chassis with several segments which streams run and how much each gives in
 * its turn. initialize looks at the number of segments, and on a chassis with just one it leaves
 * _backplane null, which makes configure return at once. configure fills the record and commits it
 * in one go.
 */
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"

#include "kvmiox/tExpertContext.h"

namespace nKVMEX100
{

uint32_t slotsInSegment(uint32_t slotMask, uint32_t segment, const nKVMRX100::tBackplaneCaps& backplane)
{
    // With a stride of 8 and a segment mask of 0xFF, for example, 0x0300 gives 0 for segment 0 and
    // 0x3 for segment 1. The remainder keeps the shift below 32, as the language demands.
    return (slotMask >> (segment * backplane.slotStride % 32)) & backplane.segmentSlotMask;
}

void tStreamFpgaSettingsBlock::initialize(const tExpertContext& context, bool isInput, tStatus2& status)
{
    if (status.isError()) return;
    _backplane = context.chassisCaps().segments > 1 ? &context.chassisCaps() : nullptr;
    if (!_backplane) return;
    _record.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), "nKVMRX100::tTovinStreamFPGASupervisor",
                       status);
    _record.settings.device.guid = context.chassis;
    _record.settings.isInput = isInput;
}

void tStreamFpgaSettingsBlock::configure(uint16_t slotMask, uint32_t unitBytes, std::array<uint32_t, 2> bytesBySegment,
                                         tStatus2& status)
{
    if (!_backplane) return;
    if (unitBytes == 0) report(status, statuses::internalFault);
    if (status.isError()) return;

    const bool first = slotsInSegment(slotMask, 0, *_backplane) != 0;
    const bool second = slotsInSegment(slotMask, 1, *_backplane) != 0;
    // A stream that needn't take turns is emptied in large steps.
    constexpr uint32_t unitsWhenAlone = 128;
    const auto divisorOf = [&](bool used, uint32_t bytes) {
        // If both are used, each gives its part of a scan: 12 and 4 bytes in units of 2 make 6 and
        // 2. If only one is, it gets 128 and the other 0.
        return first == second ? bytes / unitBytes : used ? unitsWhenAlone : 0;
    };

    nKVMRX100::tStreamFpgaSettings& record = _record.settings;
    record.device.firstStreamEnabled = first;
    record.device.secondStreamEnabled = second;
    record.firstStreamDivisor = divisorOf(first, bytesBySegment[0]);
    record.secondStreamDivisor = divisorOf(second, bytesBySegment[1]);
    record.firstStreamOff = !first;
    record.unitAboveTwoBytes = unitBytes > 2;
    _record.commit(status);
}

void tStreamFpgaSettingsBlock::release(tStatus2& status)
{
    _record.uncommit(status);
}

void tStreamFpgaSettingsBlock::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    addOperation(list, _record, outerStepOf(step), status);
}

}

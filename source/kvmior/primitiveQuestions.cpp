#include "kvmior/primitiveQuestions.h"

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tDriverProxy.h"
#include "kvmior/records/timingEngineNames.h"
#include "numbers/controls.h"

using namespace nKVRTL100;

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmior\\deferredRoutingUtilities";
// The answers are views, so the numbers are kept as text.
constexpr std::u16string_view digits[] = {u"0", u"1", u"2", u"3", u"4", u"5", u"6", u"7"};

// The line is the place that an unknown index is reported at.
tWideView nameAt(std::span<const std::u16string_view> names, uint16_t index, uint32_t line, tStatus2& status)
{
    if (index >= names.size()) report(status, statuses::unknownValue, sourceFile, line);
    return status.isError() ? tWideView() : names[index];
}

tWideView askEngineName(tObject* subsystem, decltype(getInputTimingEngineName) nameOf, tStatus2& status)
{
    // The driver answers the index in 16 bits and the kind in 8.
    uint8_t bytes[3] = {};
    tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    controlPrimitive(subsystem, controls::primitive::getTimingEngine, nullptr, &answer, status);
    const uint16_t index = answer.readU16(status);
    const uint8_t kind = answer.readU8(status);
    return nameOf(index, kind, status);
}

tWideView askIndex(tObject* primitive, uint32_t code, size_t bound, uint32_t line, tStatus2& status)
{
    uint8_t bytes[2] = {};
    tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    controlPrimitive(primitive, code, nullptr, &answer, status);
    return nameAt({digits, bound}, answer.readU16(status), line, status);
}

}

void controlPrimitive(tObject* primitive, uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out,
                      tStatus2& status)
{
    if (status.isError()) return;
    if (auto* proxy = castTo<tDriverProxy>(primitive))
        proxy->control(code, in, out, status);
    else if (auto* supervisor = castTo<iPrimitiveSupervisor>(primitive))
        supervisor->control(code, in, out, status);
    else
        report(status, statuses::missingObject);
}

void tellPrimitive(tObject* primitive, std::initializer_list<uint32_t> codes, tStatus2& status)
{
    for (const uint32_t code : codes) controlPrimitive(primitive, code, nullptr, nullptr, status);
}

tWideView getInputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2& status)
{
    if (engineKind == 0) return nameAt(timingEngineNames::numberedInput, index, 154, status);
    return nameAt(timingEngineNames::namedInput, index, 112, status);
}

tWideView getOutputTimingEngineName(uint16_t index, int32_t engineKind, tStatus2& status)
{
    if (engineKind == 0) return nameAt(timingEngineNames::numberedOutput, index, 230, status);
    return nameAt(timingEngineNames::namedOutput, index, 188, status);
}

tWideView askInputTimingEngineName(tObject* subsystem, tStatus2& status)
{
    return askEngineName(subsystem, getInputTimingEngineName, status);
}

tWideView askOutputTimingEngineName(tObject* subsystem, tStatus2& status)
{
    return askEngineName(subsystem, getOutputTimingEngineName, status);
}

tWideView askSyncPulseLine(tObject* generator, tStatus2& status)
{
    return askIndex(generator, controls::primitive::getSyncPulseLine, 8, 267, status);
}

tWideView askTimeTriggerIndex(tObject* timeTrigger, tStatus2& status)
{
    return askIndex(timeTrigger, controls::primitive::getSourceIndex, 5, 309, status);
}

tWideView askTimestampIndex(tObject* timestamp, tStatus2& status)
{
    return askIndex(timestamp, controls::primitive::getDestinationIndex, 8, 350, status);
}

}

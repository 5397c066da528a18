/*
 * Answers attributes by asking a primitive of the running task, through a control, which
 * sync-pulse line or timing engine it holds. Each retrieve goes the same way: it checks the
 * runtime, asks for the index, and writes a terminal name or the index itself into the attribute.
 * The status links these steps, so the index counts only once the status has been found free of
 * errors. initialize and setSegment supply the context, primitive and segment that both strategies
 * read.
 */
#include "kvmiox/deferredRoutingStrategies.h"

#include "kvfwku/parameterBlocks.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"

namespace nKVMEX100
{

bool tDeferredRoutingRetrievalStrategy::_hasRuntime(tStatus2& status) const
{
    // A strategy without a context counts as one without a runtime. The error which the callers
    // then report makes _askIndex skip the query, where the context would be dereferenced.
    return _context && _context->task->isRuntimeAvailable(status);
}

// The answer may be longer than the index, which comes first in it.
uint32_t tDeferredRoutingRetrievalStrategy::_askIndex(uint32_t code, size_t answerSize, tStatus2& status) const
{
    nKVRTL100::tFixedSizeControlParameterBlock answer(answerSize, status);
    if (!status.isError()) _context->task->queryControlOperation({_primitiveID, code}, nullptr, &answer, status);
    // This line is reached after a failure too, so callers have to test the status before they use
    // the number.
    return answer.readU16(status);
}

void tUnknownSyncPulseDeferredRoutingRetrievalStrategy::retrieve(iAttribute& attribute, tStatus2& status)
{
    constexpr const char* sourceFile = "source\\kvmiox\\tUnknownSyncPulseDeferredRoutingRetrievalStrategy";
    if (!_hasRuntime(status)) report(status, statuses::runtimeNotAvailable, sourceFile, 71);
    const uint32_t line = _askIndex(controls::primitive::getSyncPulseLine, 2, status);
    if (attribute.getID() != attributes::syncPulseTerminal) report(status, statuses::internalFault, sourceFile, 111);
    auto* terminal = castTo<tTextAttribute>(&attribute, status);
    if (line >= std::size(terminalNames::syncPulseLines)) report(status, statuses::unknownValue);
    // One exit serves all the checks above. Only past it may the terminal be dereferenced and the
    // line index the table of names.
    if (status.isError()) return;

    const tTerminalNameBuilder names(*_context, _segment);
    terminal->setValueIfChanged(names.qualifyTerminalName(terminalNames::syncPulseLines[line], status), status);
}

void tUnknownTimingEngineDeferredRoutingRetrievalStrategy::retrieve(iAttribute& attribute, tStatus2& status)
{
    constexpr const char* sourceFile = "source\\kvmiox\\tUnknownTimingEngineDeferredRoutingRetrievalStrategy";
    if (!_hasRuntime(status)) report(status, statuses::runtimeNotAvailable, sourceFile, 78);
    const uint32_t engine = _askIndex(controls::primitive::getTimingEngine, 3, status);
    if (status.isError()) return;

    const tTerminalNameBuilder names(*_context, _segment);
    switch (attribute.getID())
    {
    case attributes::sampleClockSource:
        // The source is told as the name of the engine's timebase terminal, not of its sample
        // clock terminal.
        if (auto* source = castTo<tTextAttribute>(&attribute, status))
            source->setValueIfChanged(
                names.getTimingEngineTerminalName(attributes::sampleClockTimebaseTerminal, engine, _side, status),
                status);
        break;
    case attributes::requestedTimingEngine:
        // Here the index is the answer itself, so no name is built.
        if (auto* index = castTo<tU32Attribute>(&attribute, status)) index->setValueIfChanged(engine, status);
        break;
    case attributes::sampleClockTerminal:
    case attributes::sampleClockTimebaseTerminal:
    case attributes::startTriggerTerminal:
    case attributes::referenceTriggerTerminal:
    case attributes::pauseTriggerTerminal: names.buildTimingEngineTerminalName(attribute, engine, _side, status); break;
    default: report(status, statuses::internalFault, sourceFile, 141);
    }
}

}

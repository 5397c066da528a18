/*
 * Collects the filters of a task's clocks and triggers in one shared line manager and one
 * attachment record. tFilterLines owns both and has to be initialized before the tTerminalFilter
 * objects, which keep a pointer to it and take their lines from its manager. In a compile the
 * attachments are cleared, each filter gets its ends and is specified, and then the records are
 * compiled and committed.
 */
#include "kvmiox/terminalFilters.h"

#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"

#include <cmath>

namespace nKVMEX100
{

void tFilterLines::initialize(const tExpertContext& context, uint32_t engineSettingsID, bool isInputEngine,
                              tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    // Dropped before the test below, so that initializing again for a chassis without filter lines
    // leaves isPresent false.
    _manager.reset();
    if (!context.hasFilterLines()) return;
    _manager = nKVTMX5X100::tFilterLineManager::create(
        *context.task, context.chassis, context.chassisProduct->timingChipCaps->triggerFilterLines, status);
    _attachments.initialize(*context.task, nKVRTL100::tEnvironmentID::userMode(),
                            "nKVMRX100::tKMODDeferredFilterRouteSupervisor", status);
    _attachments.settings.deviceGUID = context.chassis;
    _attachments.settings.usesInputTimingEngine = isInputEngine;
    setEngine(engineSettingsID);
}

void tFilterLines::setSegment(uint32_t segment)
{
    // Kept even without a manager, because passthroughGroup reads it and doesn't ask whether lines
    // are present.
    _segment = segment;
    if (isPresent()) _manager->setSegment(segment);
}

tNarrowView tFilterLines::passthroughGroup(tStatus2& status) const
{
    if (status.isError()) return {};
    return terminalGroups::filterableInternalTrigger(_context->chassisCaps().segments, _segment, status);
}

void tFilterLines::clearAttachments(tStatus2& status)
{
    if (status.isError() || !isPresent()) return;
    // Both lists are emptied together: attachAtRunTime appends to them in pairs, so equal
    // positions belong to the same filter.
    _attachments.settings.terminalNames.clear();
    _attachments.settings.filterIDs.clear();
}

void tFilterLines::releaseAll(tStatus2& status)
{
    if (isPresent()) _manager->releaseAllFilterLines(status);
}

void tFilterLines::compile(tStatus2& status)
{
    if (isPresent()) _manager->compile(status);
}

void tFilterLines::commitAttachments(tStatus2& status)
{
    if (!isPresent()) return;
    _attachments.settings.filterPrimitiveID = _manager->getPrimitiveID();
    // An empty list withdraws the record, so attachments from an earlier compile don't stay in
    // force.
    if (_attachments.settings.terminalNames.empty())
        _attachments.uncommit(status);
    else
        _attachments.commit(status);
}

void tFilterLines::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    if (!isPresent()) return;
    if (step == tStep::commit) _manager->addCommitControlOperations(list, status);
    if (step == tStep::uncommit) _manager->addUncommitControlOperations(list, status);
}

void tTerminalFilter::initialize(tFilterLines& lines, tStatus2& status)
{
    if (status.isError()) return;
    _lines = &lines;
    // Without filter lines _line stays noLine, and hasLine keeps the later methods from using it.
    if (hasLine()) _line = lines._manager->newFilterLine();
}

bool tTerminalFilter::isEnabled(tStatus2& status)
{
    // The status is tested last, so a flag that can't be read counts as off. The second flag is
    // read only when the first is 0.
    return (enable.getValue(status) != 0 || secondEnable.getValue(status) != 0) && !status.isError();
}

void tTerminalFilter::locate(const tCaseInsensitiveWString& terminal, nKVTMX5X100::tFilterEnd& end,
                             tStatus2& status) const
{
    if (status.isError()) return;
    const tExpertContext& context = *_lines->_context;
    tGUID owner;
    tNarrowString local;
    context.terminals->splitTerminalNameForDevice(terminal, context.chassis, owner, local, status);
    const uint32_t line = context.terminals->getTerminalLine(owner, local, status);
    // The end changes only when both the split and the lookup succeed. After an error it keeps its
    // former value.
    if (!status.isError()) end = {owner, line};
}

void tTerminalFilter::setSource(const tCaseInsensitiveWString& terminal, tStatus2& status)
{
    locate(terminal, _from, status);
}

void tTerminalFilter::setDestination(const tCaseInsensitiveWString& terminal, tStatus2& status)
{
    locate(terminal, _to, status);
}

void tTerminalFilter::setDestinationCode(uint32_t code)
{
    if (hasLine()) _to = {_lines->_context->chassis, code};
}

void tTerminalFilter::specify(tTextAttribute& source, bool attachedAtRunTime, tStatus2& status)
{
    if (!hasLine()) return;
    nKVTMX5X100::tFilterEnd timebase;
    // The timebase is located only for a filter that is on and names one. Otherwise the default
    // end goes into the line below, which is added for a disabled filter too.
    if (isEnabled(status) && !timebaseSource.getValue(status).empty())
        locate(timebaseSource.currentValue, timebase, status);
    _lines->_manager->addFilterLine({source, enable, secondEnable, minimumPulseWidth, timebaseSource, timebaseRate,
                                     attachedAtRunTime, _from, _to, timebase, _line},
                                    status);
}

void tTerminalFilter::attachAtRunTime(const tCaseInsensitiveWString& terminal, tStatus2& status)
{
    if (!hasLine() || !isEnabled(status)) return;
    // The second flag stands for a filter that only synchronises the signal with its timebase, so no width counts.
    if (enable.currentValue != 0)
    {
        const double width = minimumPulseWidth.getValue(status);
        // With a timebase of 100 kHz a tick is 10 µs: a width of 5 µs returns here, while 10 or 20
        // µs goes on. The sign of the width doesn't count.
        if (width == 0 || 1 / timebaseRate.getValue(status) > std::abs(width)) return;
    }
    if (status.isError()) return;
    auto& record = _lines->_attachments.settings;
    record.filterIDs.append(_line);
    record.terminalNames.append(terminal);
    record.checkStatus(status);
}

void tTerminalFilter::specifyForEngine(tTextAttribute& source, const tCaseInsensitiveWString& terminal,
                                       tStatus2& status)
{
    if (!hasLine()) return;
    // One answer serves both steps, so the line is marked as attached at run time exactly when the
    // attachment is attempted.
    const bool atRunTime = _lines->_context->numbersEngines();
    specify(source, atRunTime, status);
    if (atRunTime) attachAtRunTime(terminal, status);
}

void tTerminalFilter::release(tStatus2& status)
{
    // Doesn't ask isEnabled, so the line is released even if the user has switched the filter off
    // since.
    if (hasLine()) _lines->_manager->releaseFilterLine(_line, status);
}

}

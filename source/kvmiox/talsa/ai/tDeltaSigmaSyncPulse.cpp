/*
 * Decides whether a task's sync pulse is generated or comes from outside, tells the delta-sigma
 * modules where to listen and how long to wait, and commits the generator with its routes.
 * Resolving the source leaves its verdict in _isGenerated, and commit branches on that, so the
 * source has to be resolved first. An error that is already in the status stops the resolving,
 * merging and committing steps at their start, and what they set before stays as it was.
 */
#include "kvmiox/talsa/ai/tDeltaSigmaSyncPulse.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/settingReports.h"

namespace nKVMEX100
{

void tDeltaSigmaSyncPulse::classifySource(const tAITimingParts& parts, tStatus2& status)
{
    const int32_t role = readSyncRole(parts.attributes, status);
    // A source that the user has named rules out the first case, whatever the role, but the pulse
    // still counts as generated when that source is onboard.
    _isGenerated = (!_source.isSetByUser() && (role == values::syncRole::master || role == values::syncRole::none)) ||
                   _sourceIsOnboard(status);
    _line = _isGenerated ? _lineOfGenerator() : _lineOfSource(status);
}

void tDeltaSigmaSyncPulse::resolveSource(const tAITimingParts& parts, const iKMODCartridgeAITimingExpert* timerModule,
                                         tStatus2& status)
{
    if (status.isError()) return;
    _chooseType(status);
    classifySource(parts, status);
    const bool isLineNamed = _line != tGeneralIdentifier::anyIndex;
    // A line that the driver chooses has to be asked for when somebody reads its name.
    _terminal.retrieval = isLineNamed ? nullptr : &_lineRetrieval;

    tCaseInsensitiveWString line =
        parts.qualified(isLineNamed ? _source.userDesiredValue.view() : terminalNames::anySyncPulse, status);
    tCaseInsensitiveWString timer;
    if (timerModule)
    {
        // The timer's terminal and the line are both written for the segment of the timer's
        // module, because that is where the line has to reach the timer.
        const tTerminalNameBuilder names(parts.context, timerModule->getContext().segment());
        timer = names.qualifyTerminalName(slotTerminal(timerModule->getContext(), u"Timer", status), status);
        names.addSegmentPrefix(line, status);
    }
    _terminal.setValueIfChanged(line, status);
    // With a timer the modules are handed its terminal, while _terminal keeps the line, which the
    // routing of the timer reads as its committed source.
    handToModules<tCaseInsensitiveWString>(parts.modules.deltaSigma, _source.getID(), timerModule ? timer : line,
                                           status);
    distributeAddedDelay(parts, status);
}

void tDeltaSigmaSyncPulse::chooseDeferredSource(bool usesTimer, tStatus2& status)
{
    if (status.isError()) return;
    if (usesTimer && usesTimeTrigger(status))
        withPremise(report(status, statuses::conflictingSettings), attributes::aiTransferCondition,
                    values::inputDataTransferCondition::cartridgeTimer)
            .attribute(reportItem::conflictingAttributeID, _type.getID())
            .valueOf(reportItem::firstAttributeValue, _type.getID(), values::syncPulseType::time);
    _chooseDeferredSource(status);
}

void tDeltaSigmaSyncPulse::mergeModuleDelays(const tAITimingParts& parts, double addedWait, tStatus2& status)
{
    if (status.isError()) return;
    uint32_t milliseconds = 0;
    double longestDelay = 0;
    // The mask is built anew, so a module that no longer has channels loses its bit.
    _slotMask = 0;
    for (iKMODCartridgeAITimingExpert* module : parts.modules.deltaSigma)
    {
        const auto wait = moduleValue<double>(*module, _minimumWait.getID(), status);
        const auto delay = moduleValue<double>(*module, _moduleDelay.getID(), status);
        // A module that lacks either value counts for neither maximum and gets no bit in the mask.
        if (!wait || !delay) continue;
        // The generator waits whole milliseconds.
        milliseconds = std::max(milliseconds, ceilToInteger(*wait * 1000));
        longestDelay = std::max(longestDelay, *delay);
        _slotMask |= bitOfSlot(module->getContext().slotIndex);
    }
    _minimumWait.setValueIfChanged(milliseconds / 1000.0, status);
    _moduleDelay.setValueIfChanged(longestDelay, status);

    // Module waits of 0.0123 s and 0.0047 s were rounded up to 13 and 5 ms, so the modules need
    // 0.013 s. With 0.5 s added the wait is 0.513 s: a user's 1 s is kept, but a user's 0.2 s is
    // replaced.
    const double wait = milliseconds / 1000.0 + addedWait;
    // A wait of the user counts only when it is long enough for the modules.
    _wait.setValueIfChanged(_wait.isSetByUser() && wait <= _wait.userDesiredValue ? _wait.userDesiredValue : wait,
                            status);
    // Modules with a reference clock can wait for slower ones, so they are told the longest delay.
    handToModules<double>(parts.modules.withReferenceClock, _moduleDelay.getID(), longestDelay, status);
}

void tDeltaSigmaSyncPulse::distributeAddedDelay(const tAITimingParts& parts, tStatus2& status)
{
    handToModules<double>(parts.modules.deltaSigma, _addedModuleDelay.getID(), _addedModuleDelay.getValue(status),
                          status);
}

void tDeltaSigmaSyncPulse::routeGeneratedPulse(const tAITimingParts& parts, const tCaseInsensitiveWString& line,
                                               tStatus2& status)
{
    _exportFrom(line, status);
    // A time trigger brings its own source.
    if (_isAtATime(status))
        _sourceRoute.setDestination(line, status);
    else
        _sourceRoute.compile(parts.qualified(terminalNames::software, status), line, status);
}

void tDeltaSigmaSyncPulse::commit(const tAITimingParts& parts, bool usesTimer, tStatus2& status)
{
    if (status.isError()) return;
    const tCaseInsensitiveWString line = parts.qualified(terminalNames::anySyncPulse, status);
    if (_isGenerated)
        routeGeneratedPulse(parts, line, status);
    else if (_exportTerminals.isSetByUser())
        report(status, statuses::exportOfExternalSyncPulse)
            .attribute(reportItem::firstAttributeID, _exportTerminals.getID());
    else
    {
        // A pulse from outside is only brought in on the line, so an export route left from a
        // generated pulse is given up.
        _exportRoute.release(status);
        _sourceRoute.compile(parts.qualified(_source.getValue(status), status), line, status);
    }

    auto& record = generator.settings;
    // A time trigger brings the pulse by its own route, so the generator has nothing to send at
    // the start. The flag is written on every commit, which also switches off a generator that an
    // earlier commit had switched on.
    const bool comesAtStart = _isGenerated && !usesTimeTrigger(status);
    // With the cartridge timer, the record that routes the timer has the pulse sent.
    record.generatesPulse = comesAtStart && !usesTimer;
    if (comesAtStart) record.engineIndex = parts.segment;
    _commitGenerator(status);
}

}

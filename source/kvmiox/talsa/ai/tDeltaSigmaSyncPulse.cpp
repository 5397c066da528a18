#include "kvmiox/talsa/ai/tDeltaSigmaSyncPulse.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/settingReports.h"

namespace nKVMEX100
{

using nKVRTL100::tEnvironmentID;
namespace resourceNames = nKVMRX100::resourceNames;

void tDeltaSigmaSyncPulse::initialize(const tExpertContext& context, tMIOAttributeMap& map, tStatus2& status)
{
    if (status.isError()) return;
    generator.initialize(*context.task, tEnvironmentID::kernelMode(),
                         "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor", status);
    const tDeferredEnd line{generator.getSettingsID(), deferredRouteSource::syncPulseGenerator};
    bindDeferredRoutes(routesToModules, context, line, line, status);
    bindDeferredRoutes(routesOfChassis, context, line, line, status);
    _lineRetrieval.initialize(context, generator.getSettingsID());

    map.addAttributes(listOf(&_sourceGeneratorID, &_generatorID, &_type, &_source, &_terminal, &_exportTerminals,
                             &_minimumWait, &_wait, &_moduleDelay, &_addedModuleDelay),
                      status);
    _terminal.setAllValues(tCaseInsensitiveWString(terminalNames::syncPulse), status);

    _exportRoute.initialize(context, {.deferred = true, .destination = valueOf(_exportTerminals.getID())}, &map,
                            status);
    _sourceRoute.initialize(context, {.deferred = true, .source = chosenBy(_source.getID())}, status);
    _exportRoute.setCollector(routesOfChassis.settings);
    _sourceRoute.setCollector(routesOfChassis.settings);
    _keepsTime = context.keepsTime();
    if (_keepsTime) timeTrigger.initialize(context, map, _sourceRoute, routesOfChassis.settings, status);

    _changeDetection.initialize(*context.task, tEnvironmentID::kernelMode(),
                                "nKVMRX100::tKMODMultiCartridgeChangeDetectionSupervisor", status);
    _changeDetection.settings.modules.resource.assign(context.device, resourceNames::multiChangeDetection, 0, status);
    _changeDetection.settings.modules.enabled = 0;
}

void tDeltaSigmaSyncPulse::installDefaults(tStatus2& status)
{
    _sourceGeneratorID.setAllValues(generator.getSettingsID(), status);
    _generatorID.setAllValues(generator.getSettingsID(), status);
}

void tDeltaSigmaSyncPulse::setSegment(uint32_t segment, bool bothSegments)
{
    _lineRetrieval.setSegment(segment);
    for (tRoute* route : {&_exportRoute, &_sourceRoute})
    {
        route->setSegment(segment);
        route->setCrossSegmentRouting(bothSegments);
    }
}

bool tDeltaSigmaSyncPulse::isAtATime(tStatus2& status)
{
    return _type.getValue(status) == values::syncPulseType::time;
}

void tDeltaSigmaSyncPulse::classifySource(const tAITimingParts& parts, tStatus2& status)
{
    const auto isSource = [&](tWideView name) { return parts.areSame(_source.userDesiredValue, name, status); };
    const int32_t role = readSyncRole(parts.attributes, status);
    _isGenerated = (!_source.isSetByUser() && (role == values::syncRole::master || role == values::syncRole::none)) ||
                   isSource(terminalNames::syncPulse) || isSource(terminalNames::software) ||
                   isSource(terminalNames::onboardClock) || isSource(u"");
    _line = tGeneralIdentifier::anyIndex;
    if (_isGenerated) return;

    const std::span<const tWideView> all = terminalNames::syncPulseLines;
    const auto lines = all.first(std::min<size_t>(all.size(), parts.context.chassisCaps().syncPulseLines));
    if (const auto named = std::ranges::find_if(lines, isSource); named != lines.end())
        _line = static_cast<int32_t>(named - lines.begin());
}

void tDeltaSigmaSyncPulse::resolveSource(const tAITimingParts& parts, const iKMODCartridgeAITimingExpert* timerModule,
                                         tStatus2& status)
{
    if (status.isError()) return;
    if (_source.isSetByUser() && !_type.isSetByUser())
        _type.setValueIfChanged(values::syncPulseType::digitalEdge, status);
    classifySource(parts, status);
    const bool isLineNamed = _line != tGeneralIdentifier::anyIndex;
    _terminal.retrieval = isLineNamed ? nullptr : &_lineRetrieval;

    tCaseInsensitiveWString line =
        parts.qualified(isLineNamed ? _source.userDesiredValue.view() : terminalNames::anySyncPulse, status);
    tCaseInsensitiveWString timer;
    if (timerModule)
    {
        const tTerminalNameBuilder names(parts.context, timerModule->getContext().segment());
        timer = names.qualifyTerminalName(slotTerminal(timerModule->getContext(), u"Timer", status), status);
        names.addSegmentPrefix(line, status);
    }
    _terminal.setValueIfChanged(line, status);
    handToModules<tCaseInsensitiveWString>(parts.modules.deltaSigma, _source.getID(), timerModule ? timer : line,
                                           status);
    distributeAddedDelay(parts, status);
}

void tDeltaSigmaSyncPulse::chooseDeferredSource(bool usesTimer, tStatus2& status)
{
    if (status.isError()) return;
    routesOfChassis.settings.sourceDriverID = _sourceGeneratorID.userDesiredValue;
    routesOfChassis.settings.sourceNameKind = deferredRouteSource::syncPulseGenerator;
    if (!_keepsTime || !isAtATime(status)) return;
    if (usesTimer)
        withPremise(report(status, statuses::conflictingSettings), attributes::aiTransferCondition,
                    values::inputDataTransferCondition::cartridgeTimer)
            .attribute(reportItem::conflictingAttributeID, _type.getID())
            .valueOf(reportItem::firstAttributeValue, _type.getID(), values::syncPulseType::time);
    timeTrigger.attach(status);
}

void tDeltaSigmaSyncPulse::mergeModuleDelays(const tAITimingParts& parts, double addedWait, tStatus2& status)
{
    if (status.isError()) return;
    uint32_t milliseconds = 0;
    double longestDelay = 0;
    _slotMask = 0;
    for (iKMODCartridgeAITimingExpert* module : parts.modules.deltaSigma)
    {
        const auto wait = moduleValue<double>(*module, _minimumWait.getID(), status);
        const auto delay = moduleValue<double>(*module, _moduleDelay.getID(), status);
        if (!wait || !delay || channelCountOf(*module, status) == 0) continue;
        milliseconds = std::max(milliseconds, ceilToInteger(*wait * 1000));
        longestDelay = std::max(longestDelay, *delay);
        _slotMask |= bitOfSlot(module->getContext().slotIndex);
    }
    _minimumWait.setValueIfChanged(milliseconds / 1000.0, status);
    _moduleDelay.setValueIfChanged(longestDelay, status);

    const double wait = milliseconds / 1000.0 + addedWait;
    _wait.setValueIfChanged(_wait.isSetByUser() && wait <= _wait.userDesiredValue ? _wait.userDesiredValue : wait,
                            status);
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
    if (_exportTerminals.getValue(status).empty())
        _exportRoute.release(status);
    else
    {
        _exportRoute.setSource(line, status);
        _exportRoute.compile(status);
    }
    // A time trigger brings its own source.
    if (isAtATime(status))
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
        _sourceRoute.compile(parts.qualified(_source.getValue(status), status), line, status);

    auto& record = generator.settings;
    const bool comesAtStart = _isGenerated && !(_keepsTime && isAtATime(status));
    record.generatesPulse = comesAtStart && !usesTimer;
    if (comesAtStart) record.engineIndex = parts.segment;
    record.resource.assign(parts.context.device, resourceNames::chassisSyncPulseGenerator, _line, status);
    record.lineIsUnresolved = _line == tGeneralIdentifier::anyIndex;
    record.delayMilliseconds = ceilToInteger(_wait.getValue(status) * 1000);
    generator.commit(1, status);
    _changeDetection.commit(1, status);
}

}

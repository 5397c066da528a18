/*
 * Holds the steps from which a timing expert handles its sync pulse. initialize has to come first,
 * as it stores the context that the later steps go through. The source is matched against terminal
 * names and becomes a line index or anyIndex, the chosen source goes into the collector
 * routesOfChassis, and _commitGenerator hands over the generator's record with line and wait.
 * clearRoutes empties the collectors, whereas withdraw uncommits what was handed over.
 */
#include "kvmiox/talsa/tSyncPulse.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"

namespace nKVMEX100
{

using nKVRTL100::tEnvironmentID;
namespace resourceNames = nKVMRX100::resourceNames;

void tSyncPulse::initialize(const tExpertContext& context, tMIOAttributeMap& map, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    generator.initialize(*context.task, tEnvironmentID::kernelMode(),
                         "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor", status);
    // Both ends name the generator by its settings ID instead of a line, because the line may
    // still be open when the routes are collected.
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
    // A chassis that keeps no time leaves timeTrigger uninitialized. That is why withdraw,
    // usesTimeTrigger and _chooseDeferredSource make the same test before they touch it, and new
    // uses must do so too.
    if (context.keepsTime()) timeTrigger.initialize(context, map, _sourceRoute, routesOfChassis.settings, status);

    _changeDetection.initialize(*context.task, tEnvironmentID::kernelMode(),
                                "nKVMRX100::tKMODMultiCartridgeChangeDetectionSupervisor", status);
    _changeDetection.settings.modules.resource.assign(context.device, resourceNames::multiChangeDetection, 0, status);
    _changeDetection.settings.modules.enabled = 0;
}

void tSyncPulse::installDefaults(tStatus2& status)
{
    _sourceGeneratorID.setAllValues(generator.getSettingsID(), status);
    _generatorID.setAllValues(generator.getSettingsID(), status);
}

void tSyncPulse::setSegment(uint32_t segment, bool bothSegments)
{
    _lineRetrieval.setSegment(segment);
    for (tRoute* route : {&_exportRoute, &_sourceRoute})
    {
        route->setSegment(segment);
        route->setCrossSegmentRouting(bothSegments);
    }
}

void tSyncPulse::clearRoutes(tStatus2& status)
{
    routesToModules.settings.clear(status);
    routesOfChassis.settings.clear(status);
}

void tSyncPulse::withdraw(tStatus2& status)
{
    if (_context->keepsTime()) timeTrigger.detach(status);
    for (tRoute* route : {&_exportRoute, &_sourceRoute}) route->release(status);
    for (tDeferredRoutes* routes : {&routesToModules, &routesOfChassis}) routes->uncommit(status);
    generator.uncommit(status);
    _changeDetection.uncommit(status);
}

bool tSyncPulse::_isAtATime(tStatus2& status)
{
    return _type.getValue(status) == values::syncPulseType::time;
}

bool tSyncPulse::usesTimeTrigger(tStatus2& status)
{
    return _context->keepsTime() && _isAtATime(status);
}

void tSyncPulse::addTimeTriggerOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (usesTimeTrigger(status)) timeTrigger.addControlOperations(step, list, status);
}

bool tSyncPulse::isSource(tWideView terminal, tStatus2& status) const
{
    return _context->terminals->denoteSameTerminal(_source.userDesiredValue, terminal, _context->device, status);
}

bool tSyncPulse::_sourceIsOnboard(tStatus2& status) const
{
    return isSource(terminalNames::syncPulse, status) || isSource(terminalNames::software, status) ||
           isSource(terminalNames::onboardClock, status) || isSource(u"", status);
}

// The index of the first line that passes the test, among those that the chassis has.
template <class Test> int32_t tSyncPulse::findLine(Test test) const
{
    // The count is capped because a span must not be cut longer than it is. With 8 names, a
    // chassis of 2 lines has the first 2 tried and one of 10 lines has all 8. A source that names
    // a line beyond the chassis's own therefore gives anyIndex.
    const std::span<const tWideView> all = terminalNames::syncPulseLines;
    const auto lines = all.first(std::min<size_t>(all.size(), _context->chassisCaps().syncPulseLines));
    const auto named = std::ranges::find_if(lines, test);
    return named == lines.end() ? tGeneralIdentifier::anyIndex : static_cast<int32_t>(named - lines.begin());
}

int32_t tSyncPulse::_lineOfSource(tStatus2& status) const
{
    return findLine([&](tWideView line) { return isSource(line, status); });
}

// The strategy's name for the line begins with the master's device, so only its end is compared.
int32_t tSyncPulse::_lineOfGenerator() const
{
    // A source that came from the user doesn't bind the generator to a line here, even if it names
    // one; anyIndex leaves the line open.
    if (_source.state != attributeState::setByExpert) return tGeneralIdentifier::anyIndex;
    return findLine([&](tWideView line) { return _source.userDesiredValue.view().endsWith(line); });
}

void tSyncPulse::_chooseType(tStatus2& status)
{
    if (_source.isSetByUser() && !_type.isSetByUser())
        _type.setValueIfChanged(values::syncPulseType::digitalEdge, status);
}

void tSyncPulse::_chooseDeferredSource(tStatus2& status)
{
    if (status.isError()) return;
    // The generator is entered first, and a time trigger, which was given this same collector, is
    // attached after it so that its choice can stand. The detach covers a type that was changed
    // from time to something else since the last call.
    routesOfChassis.settings.sourceDriverID = _sourceGeneratorID.userDesiredValue;
    routesOfChassis.settings.sourceNameKind = deferredRouteSource::syncPulseGenerator;
    if (_context->keepsTime()) _isAtATime(status) ? timeTrigger.attach(status) : timeTrigger.detach(status);
}

void tSyncPulse::_exportFrom(tWideView line, tStatus2& status)
{
    // With no terminals left, an export from an earlier call must be taken back, so the route is
    // released and not compiled.
    if (_exportTerminals.getValue(status).empty()) return _exportRoute.release(status);
    _exportRoute.setSource(line, status);
    _exportRoute.compile(status);
}

// While _line is anyIndex the resource carries that index and lineIsUnresolved is set, so the two
// must be written together. A wait of 0.0012 s makes 1.2 ms and is rounded up to 2, while 0 stays
// 0.
void tSyncPulse::_commitGenerator(tStatus2& status)
{
    auto& record = generator.settings;
    record.resource.assign(_context->device, resourceNames::chassisSyncPulseGenerator, _line, status);
    record.lineIsUnresolved = _line == tGeneralIdentifier::anyIndex;
    // The generator waits whole milliseconds, and never less than was asked for.
    record.delayMilliseconds = ceilToInteger(_wait.getValue(status) * 1000);
    generator.commit(status);
    _changeDetection.commit(status);
}

}

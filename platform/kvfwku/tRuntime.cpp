#include "kvfwku/tRuntime.h"

#include "kvfwku/tDriverProxy.h"
#include "numbers/controls.h"
#include "sim/controlOperations.h"
#include "sim/deviceGuards.h"
#include "sim/playedSupervisors.h"
#include "sim/resources.h"
#include "sim/tRunningOn.h"
#include "sim/tSimulatedPrimitive.h"

using namespace nKVRTL100;
using namespace nSimulation;
namespace transition = controls::transition;

namespace nKVRTL110
{
namespace
{

// Takes a record to the driver's side. Nothing but bytes gets there, where a record of the same class name reads them.
std::unique_ptr<iPrimitiveSettings> sendAsStream(const iPrimitiveSettings& record, tStatus2& status)
{
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter out(bytes);
    record.writeExternal(out, status);

    auto received = newInstanceOf<iPrimitiveSettings>(record.getClass(status).getName(), status);
    if (!received) return nullptr;
    nKVOBX100::tByteReader in(bytes);
    withOwnStatus(status, [&](tStatus2& own) {
        received->readExternal(in, own);
        // The class reads something else than it writes.
        if (own.code() == statuses::endOfBlock || in.remaining() != 0) report(own, statuses::internalFault);
    });
    return received;
}

// Creates a supervisor by name. One that belongs to the driver's side is played, unless the simulation has a class for
// it.
std::unique_ptr<iPrimitiveSupervisor> createSupervisor(std::string_view className, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (!tClass::find(className).key() && isPlayedSupervisor(className))
        return takeNew(new tSimulatedPrimitive(className), status);
    return newInstanceOf<iPrimitiveSupervisor>(className, status);
}

}

// One primitive: its record, its supervisor and how far that has come.
struct tRuntime::tPrimitive
{
    // Writes a step into the simulation's log, where a script can refuse it. True when it may go ahead.
    bool admit(const char* step, uint32_t code, tStatus2& status) const
    {
        if (status.isError()) return false;
        report(status,
               nSimulation::admit(requestToPrimitive(tRequest::runtimeStep, className.units(), id, step, code)));
        return !status.isError();
    }

    // For the way down, where a refusal is reported but stops nothing.
    template <class Step> void undo(const char* name, uint32_t code, tStatus2& status, Step step) const
    {
        withOwnStatus(status, [&](tStatus2& own) { admit(name, code, own); });
        withOwnStatus(status, step);
    }

    // A copy of the record, as it arrives on the primitive's side.
    std::unique_ptr<iPrimitiveSettings> receive(const iPrimitiveSettings& record, tStatus2& status) const
    {
        return onDriverSide ? sendAsStream(record, status) : cloneOf(record, status);
    }

    uint32_t id;
    tNarrowString className;
    bool onDriverSide;
    // The supervisor may refer to this, so it goes after it.
    std::unique_ptr<iPrimitiveSettings> settings{};
    std::unique_ptr<iPrimitiveSupervisor> supervisor{};
    // The highest step that was tried and hasn't been undone, one of trackerState.
    int32_t height = trackerState::initialized;
    // Whether the change list that is being applied has added this.
    bool isNew = true;
    // Whether the primitive is to go as soon as the runtime is uncommitted.
    bool idWasFreed = false;
};

// One of the three steps that a supervisor takes between initialize and the control codes, and the way back.
struct tRuntime::tStep
{
    static const tStep bind, reserve, configure;

    int32_t from, to;
    const char* upName;
    uint32_t upCode;
    void (*up)(iPrimitiveSupervisor&, tRuntime&, tStatus2&);
    const char* downName;
    uint32_t downCode;
    void (iPrimitiveSupervisor::*down)(tStatus2&);
};

// clang-format off
constinit const tRuntime::tStep tRuntime::tStep::bind{
    trackerState::initialized, trackerState::bound,
    "bind", transition::bind, [](auto& supervisor, auto& runtime, auto& status) { supervisor.bind(runtime, status); },
    "unbind", transition::unbind, &iPrimitiveSupervisor::unbind};
constinit const tRuntime::tStep tRuntime::tStep::reserve{
    trackerState::bound, trackerState::reserved,
    "reserve", transition::reserve, [](auto& supervisor, auto&, auto& status) { supervisor.reserve(status); },
    "unreserve", transition::unreserve, &iPrimitiveSupervisor::unreserve};
constinit const tRuntime::tStep tRuntime::tStep::configure{
    trackerState::reserved, trackerState::configured,
    "configure", transition::configure, [](auto& supervisor, auto&, auto& status) { supervisor.configure(status); },
    "unconfigure", transition::unconfigure, &iPrimitiveSupervisor::unconfigure};
// clang-format on

// The way to a primitive of the driver's side, for the supervisors of this process. It looks the primitive up each
// time, so it may come before it.
class tRuntime::tProxy final : public tDriverProxy
{
public:
    tProxy(tRuntime& runtime, uint32_t primitiveID, tStatus2& status)
        : tDriverProxy({}, status), id(primitiveID), _runtime(runtime)
    {}

    void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status) override
    {
        _runtime.control({id, code}, in, out, status);
    }
    std::unique_ptr<tDriverProxy> duplicate(tStatus2& status) const override
    {
        return status.isError() ? nullptr : takeNew(new tProxy(_runtime, id, status), status);
    }

    const uint32_t id;

private:
    tRuntime& _runtime;
};

tRuntime::tRuntime(std::string_view host) : _host(host) {}

tRuntime::~tRuntime()
{
    withDroppedStatus([&](tStatus2& dropped) { undoAll(dropped); });
}

uint32_t tRuntime::allocateRuntimePrimitiveID(tStatus2& status)
{
    return _ids.allocate(status);
}

void tRuntime::freeRuntimePrimitiveID(uint32_t id, tStatus2& status)
{
    _ids.free(id, status);
    if (status.isError()) return;
    if (tPrimitive* primitive = find(id)) primitive->idWasFreed = true;
    // While they are bound, other supervisors may point to this one.
    if (_standing < runtimeState::committed) removeWhere(&tPrimitive::idWasFreed);
}

// The primitives have to be down before they change, and so do all others, which may point to them.
void tRuntime::applyChangeList(const tChangeList& list, tStatus2& status)
{
    if (status.isError()) return;
    const tRunningOn host(_host);
    uncommit(status);
    for (tPrimitive& primitive : _primitives) primitive.isNew = false;
    for (const tChangeList::tChange& change : list.changes())
    {
        if (status.isError()) break;
        if (change.kind == tChangeList::tKind::update)
        {
            update(change.primitive, status);
            continue;
        }
        removeWhere([&](const tPrimitive& primitive) { return primitive.id == change.primitive.id; });
        if (change.kind == tChangeList::tKind::add) add(change.primitive, status);
    }
    _failed = status.isError();
    if (_failed)
        removeWhere(&tPrimitive::isNew);
    else
        _standing = runtimeState::applied;
}

// Does one of the steps of the way up, unless it stands already. A step that leaves one out is an internalFault.
template <class Work> void tRuntime::rise(int32_t from, int32_t to, tStatus2& status, Work work)
{
    if (status.isError()) return;
    if (_standing < from)
        report(status, statuses::internalFault);
    else if (_standing < to)
        work();
    _failed = status.isError();
    if (!_failed) _standing = std::max(_standing, to);
}

void tRuntime::commit(tStatus2& status)
{
    rise(runtimeState::applied, runtimeState::committed, status, [&] {
        takeResources(status);
        goUp(tStep::bind, status);
        goUp(tStep::reserve, status);
        if (status.isError()) undoCommit(status);
    });
}

void tRuntime::start(tStatus2& status)
{
    rise(runtimeState::committed, runtimeState::started, status, [&] {
        goUp(tStep::configure, status);
        if (status.isError()) goDown(tStep::configure, status);
    });
}

void tRuntime::postStart(tStatus2& status)
{
    rise(runtimeState::started, runtimeState::running, status, [] {});
}

void tRuntime::stop(tStatus2& status)
{
    if (status.isError()) return;
    goDown(tStep::configure, status);
    _standing = std::min(_standing, runtimeState::committed);
    _failed = false;
}

void tRuntime::uncommit(tStatus2& status)
{
    if (status.isError()) return;
    stop(status);
    undoCommit(status);
    removeWhere(&tPrimitive::idWasFreed);
    _standing = std::min(_standing, runtimeState::applied);
}

void tRuntime::recoverFromFailure(tStatus2& status)
{
    if (status.isError()) return;
    const tRunningOn host(_host);
    for (size_t i = _primitives.size(); i-- > 0;)
        _primitives[i].undo("reset", transition::reset, status,
                            [&](tStatus2& own) { _primitives[i].supervisor->reset(own); });
    _failed = false;
}

int32_t tRuntime::getState(tStatus2& status) const
{
    if (status.isError()) return 0;
    return _failed ? runtimeState::failed : _standing;
}

void tRuntime::control(const tControlOperation& operation, iControlParameterBlock* in, iControlParameterBlock* out,
                       tStatus2& status)
{
    tPrimitive* primitive = find(operation.runtimePrimitiveID);
    if (!primitive) report(status, statuses::unknownPrimitive);
    if (status.isError()) return;

    // A simulated primitive logs its operations itself, together with its answers.
    if (!castTo<tSimulatedPrimitive>(primitive->supervisor.get()))
    {
        tLogEntry request = requestToPrimitive(tRequest::primitiveOperation, primitive->className.units(),
                                               primitive->id, "control", operation.code);
        request.in = contentOf(in);
        report(status, admit(std::move(request)));
        if (status.isError()) return;
    }
    const tRunningOn host(_host);
    primitive->supervisor->control(operation.code, in, out, status);
}

void tRuntime::controlList(std::span<const tControlOperation> operations, tStatus2& status)
{
    for (const tControlOperation& operation : operations) control(operation, nullptr, nullptr, status);
}

void tRuntime::checkDevices(tStatus2& status)
{
    checkResetsOf(this, status);
    checkConnections(status);
}

void tRuntime::checkConnections(tStatus2& status)
{
    checkDevicesOf(this, status);
    for (const tPrimitive& each : _primitives)
        if (const auto* guard = castTo<tDeviceGuard>(each.supervisor.get())) guard->checkDevice(status);
}

iPrimitiveSupervisor* tRuntime::getPrimitiveSupervisor(uint32_t id, tStatus2& status)
{
    checkConnections(status);
    tPrimitive* primitive = status.isError() ? nullptr : find(id);
    return primitive ? primitive->supervisor.get() : nullptr;
}

tObject* tRuntime::getDriverProxy(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (tPrimitive* primitive = find(id); primitive && !primitive->onDriverSide) return primitive->supervisor.get();
    for (const std::unique_ptr<tProxy>& proxy : _proxies)
        if (proxy->id == id) return proxy.get();

    std::unique_ptr<tProxy> proxy(new tProxy(*this, id, status));
    if (proxy && _proxies.tryAppend(std::move(proxy))) return _proxies.back().get();
    report(status, statuses::outOfMemory);
    return nullptr;
}

tRuntime::tPrimitive* tRuntime::find(uint32_t id)
{
    tPrimitive* found = std::ranges::find(_primitives, id, &tPrimitive::id);
    return found == _primitives.end() ? nullptr : found;
}

// Removes primitives, the last one first, as on any way down.
template <class Condition> void tRuntime::removeWhere(Condition condition)
{
    for (size_t i = _primitives.size(); i-- > 0;)
        if (std::invoke(condition, _primitives[i])) _primitives.erase(&_primitives[i]);
}

// Creates a primitive. Those of the driver's side stand before the others, because they go up first.
void tRuntime::add(const tPrimitiveSpecification& specification, tStatus2& status)
{
    tPrimitive primitive{specification.id, specification.supervisorClassName,
                         specification.environment == tEnvironmentID::kernelMode()};
    checkAllocation(primitive.className, status);
    primitive.settings = primitive.receive(*specification.settings, status);
    primitive.supervisor = createSupervisor(primitive.className.units(), status);
    if (!primitive.admit("initialize", transition::initialize, status)) return;
    primitive.supervisor->initialize(primitive.settings.get(), nullptr, status);
    if (status.isError()) return;

    const size_t place = primitive.onDriverSide
                             ? static_cast<size_t>(std::ranges::count(_primitives, true, &tPrimitive::onDriverSide))
                             : _primitives.size();
    if (_primitives.tryAppend(std::move(primitive)))
        std::rotate(&_primitives[place], &_primitives.back(), _primitives.end());
    else
        report(status, statuses::outOfMemory);
}

void tRuntime::update(const tPrimitiveSpecification& specification, tStatus2& status)
{
    tPrimitive* primitive = find(specification.id);
    if (!primitive) report(status, statuses::internalFault);
    if (status.isError()) return;
    std::unique_ptr<iPrimitiveSettings> settings = primitive->receive(*specification.settings, status);
    if (!primitive->admit("setSettings", 0, status)) return;
    primitive->supervisor->setSettings(settings.get(), status);
    if (!status.isError()) primitive->settings = std::move(settings);
}

void tRuntime::takeResources(tStatus2& status)
{
    const auto takeOf = [&](const tPrimitive& primitive, bool any) {
        for (const tGeneralIdentifier* resource : primitive.settings->getResources(status))
            if ((resource->getIndex() == tGeneralIdentifier::anyIndex) == any)
                takeResource(*resource, this, primitive.id, status);
    };
    // Those with an index first, so that "any" doesn't pick one of them.
    for (const bool any : {false, true})
        for (const tPrimitive& primitive : _primitives) takeOf(primitive, any);
}

// Takes all supervisors up one step. The height is noted first: a step that fails is followed by its step down all the
// same. One that has failed for want of a device tells that, before the way down forgets it.
void tRuntime::goUp(const tStep& step, tStatus2& status)
{
    const tRunningOn host(_host);
    for (tPrimitive& primitive : _primitives)
    {
        if (status.isError()) return;
        primitive.height = step.to;
        withOwnStatus(status, [&](tStatus2& own) {
            if (primitive.admit(step.upName, step.upCode, own)) step.up(*primitive.supervisor, *this, own);
            if (own.isError()) checkDevices(status);
        });
    }
}

// Takes those supervisors down that have tried the step, whatever fails on the way.
void tRuntime::goDown(const tStep& step, tStatus2& status)
{
    const tRunningOn host(_host);
    for (size_t i = _primitives.size(); i-- > 0;)
    {
        tPrimitive& primitive = _primitives[i];
        if (primitive.height != step.to) continue;
        primitive.undo(step.downName, step.downCode, status,
                       [&](tStatus2& own) { std::invoke(step.down, primitive.supervisor, own); });
        primitive.height = step.from;
    }
}

void tRuntime::undoCommit(tStatus2& status)
{
    goDown(tStep::reserve, status);
    goDown(tStep::bind, status);
    giveBackResources(this);
}

// Control codes are undone first, while their supervisors are still configured.
void tRuntime::undoAll(tStatus2& status)
{
    if (_standing >= runtimeState::started) recoverFromFailure(status);
    withOwnStatus(status, [&](tStatus2& own) { uncommit(own); });
    removeWhere([](const tPrimitive&) { return true; });
}

std::unique_ptr<tRuntime> tRuntimeFactory::createRuntime(tNarrowView host, tStatus2& status)
{
    if (!checkAllocation(host, status)) return nullptr;
    tSimulation* simulation = tSimulation::inUse();
    const tHost* known = simulation ? simulation->findHost(host.units()) : nullptr;
    if (!known) report(status, statuses::connectionLost50405);
    return known ? takeNew(new tRuntime(known->name), status) : nullptr;
}

void tRuntimeFactory::destroyRuntime(std::unique_ptr<tRuntime>& runtime, tStatus2& status)
{
    if (status.isError() || !runtime) return;
    runtime->undoAll(status);
    runtime.reset();
}

}

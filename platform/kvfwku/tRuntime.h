// Makes a primitive of each settings record of a task, and takes their supervisors up and down together.
//
// On the way up the driver's side goes before this process, each in order of adding; the way down is the reverse. So a
// supervisor can ask the hardware that it depends on. A step up that fails undoes itself and leaves the steps before it
// standing. A step down goes on after a failure, and succeeds when there is nothing to undo.
//
// The steps commit and start only prepare the primitives: the control codes of the same names then run them.
//
// Its supervisors run on its host: to them, that one is this computer.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tChangeList.h"
#include "kvfwku/tPrimitiveIDs.h"

#include <string>

namespace nKVRTL110
{

using nKVRTL100::iControlParameterBlock;
using nKVRTL100::tControlOperation;

// A task has one while it holds its hardware. So has work outside tasks, such as reading an EEPROM.
class tRuntime final : public nKVRTL100::iDriverProxyProvider, public tPlatformAllocated
{
public:
    // Undoes whatever still stands. Only tRuntimeFactory::destroyRuntime tells how that went.
    ~tRuntime() override;

    // Hands out an ID for a primitive. A task brings IDs of its own instead.
    uint32_t allocateRuntimePrimitiveID(tStatus2&);
    // Takes an ID back. A primitive that has it goes too, as soon as the runtime is uncommitted.
    void freeRuntimePrimitiveID(uint32_t id, tStatus2&);

    // Creates, updates and removes primitives, and uncommits first. Adding an ID again replaces its primitive, removing
    // an unknown one does nothing. On a failure the primitives that the list has added go again. The list stays as it
    // is.
    void applyChangeList(const nKVRTL100::tChangeList&, tStatus2&);
    // Takes the resources that the records name, then binds and reserves the supervisors. deviceTaken when another
    // runtime has a resource.
    void commit(tStatus2&);
    // Configures the supervisors.
    void start(tStatus2&);
    // Marks the runtime as complete.
    void postStart(tStatus2&);
    // Unconfigures the supervisors.
    void stop(tStatus2&);
    // Stops first. Then it unreserves and unbinds the supervisors, and gives the resources back.
    void uncommit(tStatus2&);
    // Resets the supervisors, which undoes the control codes that still stand.
    void recoverFromFailure(tStatus2&);
    // How far the runtime has come: 0 at first, then one of runtimeState. It is `failed` from a failed step to the
    // next; control codes don't count.
    int32_t getState(tStatus2&) const;

    // Sends a control operation to a primitive. Either block may be null.
    void control(const tControlOperation&, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&);
    // Sends several commands. Ends at the first failure.
    void controlList(std::span<const tControlOperation>, tStatus2&);
    // connectionLost50405 once a device was reset or lost of which the runtime holds something. Its primitives still
    // take commands then, but do nothing.
    void checkDevices(tStatus2&);

    // Refuses when a device is gone. A reset counts only for a runtime that is told when its chassis is reset: whatever
    // works on a module outside tasks goes on.
    nKVRTL100::iPrimitiveSupervisor* getPrimitiveSupervisor(uint32_t id, tStatus2&) override;
    tObject* getDriverProxy(uint32_t id, tStatus2&) override;

private:
    friend struct tRuntimeFactory;
    struct tPrimitive;
    class tProxy;
    struct tStep;

    explicit tRuntime(std::string_view host);

    void checkConnections(tStatus2&);
    tPrimitive* find(uint32_t id);
    template <class Condition> void removeWhere(Condition);
    void add(const nKVRTL100::tPrimitiveSpecification&, tStatus2&);
    void update(const nKVRTL100::tPrimitiveSpecification&, tStatus2&);
    void takeResources(tStatus2&);
    void goUp(const tStep&, tStatus2&);
    void goDown(const tStep&, tStatus2&);
    void undoCommit(tStatus2&);
    void undoAll(tStatus2&);
    template <class Work> void rise(int32_t from, int32_t to, tStatus2&, Work);

    // The host on which the supervisors run.
    const std::string _host;
    nKVRTL100::tPrimitiveIDs _ids;
    // What getDriverProxy has handed out. They stay, because supervisors may keep them.
    tVector<std::unique_ptr<tProxy>> _proxies;
    // The primitives in the order of the way up.
    tVector<tPrimitive> _primitives;
    // The state to which the steps that stand have led, whether or not the last one failed.
    int32_t _standing = 0;
    bool _failed = false;
};

using iRuntime = tRuntime;

// Creates and destroys runtimes.
struct tRuntimeFactory
{
    // A runtime on the host. An unknown one is connectionLost50405.
    static std::unique_ptr<tRuntime> createRuntime(tNarrowView host, tStatus2&);
    // Undoes whatever still stands, tells how that went, and leaves null.
    static void destroyRuntime(std::unique_ptr<tRuntime>&, tStatus2&);
};

}

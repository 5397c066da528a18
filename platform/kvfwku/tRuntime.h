// Makes a primitive of each settings record, and takes their supervisors up and down together.
//
// On the way up the driver's side goes before this process, each in order of adding; the way down is the reverse.
// A step up that fails undoes itself and leaves the steps before it standing. A step down goes on after a failure,
// and succeeds when there is nothing to undo.
//
// Its supervisors run on its host: to them, that one is this computer.
//
// The steps commit and start only prepare the primitives: the control codes of the same names then run them.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tChangeList.h"
#include "kvfwku/tPrimitiveIDs.h"

#include <string>

namespace nKVRTL110
{

using nKVRTL100::iControlParameterBlock;
using nKVRTL100::tControlOperation;

class tRuntime final : public nKVRTL100::iDriverProxyProvider, public tPlatformAllocated
{
public:
    // Undoes whatever still stands. destroyRuntime also tells how that went.
    ~tRuntime() override;

    uint32_t allocateRuntimePrimitiveID(tStatus2&);
    // A primitive under the ID goes with it, as soon as the runtime is uncommitted.
    void freeRuntimePrimitiveID(uint32_t id, tStatus2&);

    // Uncommits first. Adding an ID again replaces its primitive, removing an unknown one does nothing. On a failure
    // the primitives that the list has added go again. The list stays as it is.
    void applyChangeList(const nKVRTL100::tChangeList&, tStatus2&);
    // Takes the resources that the records name (deviceTaken when another runtime has one), then bind and reserve.
    void commit(tStatus2&);
    // configure
    void start(tStatus2&);
    void postStart(tStatus2&);
    // unconfigure
    void stop(tStatus2&);
    // Stops first. Then unreserve and unbind, and gives the resources back.
    void uncommit(tStatus2&);
    // reset: undoes the control codes that still stand.
    void recoverFromFailure(tStatus2&);
    // 0 at first, then one of runtimeState. It is `failed` from a failed step to the next; control codes don't count.
    int32_t getState(tStatus2&) const;

    void control(const tControlOperation&, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&);
    // Ends at the first failure.
    void controlList(std::span<const tControlOperation>, tStatus2&);

    nKVRTL100::iPrimitiveSupervisor* getPrimitiveSupervisor(uint32_t id, tStatus2&) override;
    tObject* getDriverProxy(uint32_t id, tStatus2&) override;

private:
    friend struct tRuntimeFactory;
    struct tPrimitive;
    class tProxy;
    struct tStep;

    explicit tRuntime(std::string_view host);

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

    const std::string _host;
    nKVRTL100::tPrimitiveIDs _ids;
    tVector<std::unique_ptr<tProxy>> _proxies;
    // In the order of the way up.
    tVector<tPrimitive> _primitives;
    // The state by the steps that stand.
    int32_t _standing = 0;
    bool _failed = false;
};

using iRuntime = tRuntime;

struct tRuntimeFactory
{
    // An unknown host is connectionLost50405.
    static std::unique_ptr<tRuntime> createRuntime(tNarrowView host, tStatus2&);
    static void destroyRuntime(std::unique_ptr<tRuntime>&, tStatus2&);
};

}

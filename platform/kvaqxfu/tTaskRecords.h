// The base of a task, and its side towards the runtime: it keeps the settings records that the experts hand over, and
// makes a runtime of them for as long as it holds the hardware.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvfwku/tRuntime.h"

namespace nKVEXL200
{

// The base of tTask, of the watchdog's task, and of tasks that tests make of records alone.
class tTaskRecords : public iTaskFacade, public nKVRTE220::iDescriptivePrimitiveSettingsManager
{
public:
    using tControlOperation = nKVRTL100::tControlOperation;

    static tClassKey<tTaskRecords> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // The host is that of the task's devices. It is empty for this computer.
    explicit tTaskRecords(tNarrowView host = {}) : _host(host) {}

    // Creates the runtime from the records as they are now, and prepares its primitives for control codes.
    void reserve(tStatus2&);
    // Sends commands to the primitives. A failure takes the task all the way down, undoing the codes that stand: it is
    // then unreserved.
    void perform(std::span<const tControlOperation>, tStatus2&);
    // Ends the runtime, which also undoes the codes that still stand.
    void unreserve(tStatus2&);

    // connectionLost50405 once the task has lost a device that it holds, also by a reset.
    void checkDevices(tStatus2&);

    // All records that the experts have handed over, in order of adding.
    std::span<const nKVRTL100::tPrimitiveSpecification> records() const { return _records; }
    // The supervisor of a primitive. Null for one that isn't there, and while there is no runtime.
    nKVRTL100::iPrimitiveSupervisor* getSupervisor(uint32_t id, tStatus2&);
    const nKVRTL100::tPrimitiveIDs& primitiveIDs() const { return _ids; }

    uint32_t isRemoteHost(tStatus2&) override;
    void getHostName(tCaseInsensitiveWString& out, tStatus2&) override;
    uint32_t getDescriptionCode(tStatus2&) override { return 0; }
    void getDescriptionText(tCaseInsensitiveWString& out, tStatus2&) override;
    uint32_t getDescriptionValue(tStatus2&) override { return 0; }

    uint32_t allocateRuntimePrimitiveID(tStatus2&) override;
    // Takes an ID back, and forgets a record that is still under it.
    void freeRuntimePrimitiveID(uint32_t id, tStatus2&) override;
    // Copies a record. Adding one twice is an internalFault.
    void addPrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, std::string_view supervisorClassName,
                              const nKVRTL100::tEnvironmentID&, tStatus2&) override;
    // Replaces a record. One that was never added is an internalFault.
    void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, const nKVRTL100::tEnvironmentID&, uint32_t mode,
                                 tStatus2&) override;
    void removePrimitiveSettings(uint32_t id, const nKVRTL100::tEnvironmentID&, tStatus2&) override;

    bool isRuntimeAvailable(tStatus2&) override;
    // Sends a command or question to a primitive. Without the primitive a question gets unknownPrimitive, and a command
    // is dropped: the record will carry its value.
    void queryControlOperation(const tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                               nKVRTL100::iControlParameterBlock* out, tStatus2&) override;

protected:
    // Whether the same experts serve all verifications, as a framework may have it. Only tests do.
    virtual bool _keepsExperts() const { return false; }

private:
    nKVRTL100::tPrimitiveSpecification* find(uint32_t id);
    void unreserveAfterFailure(tStatus2&);

    tNarrowString _host;
    nKVRTL100::tPrimitiveIDs _ids;
    tVector<nKVRTL100::tPrimitiveSpecification> _records;
    // Null while the task doesn't hold its hardware.
    std::unique_ptr<nKVRTL110::iRuntime> _runtime;
};

}

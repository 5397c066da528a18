// Plays the task towards routes, where we build a runtime ourselves. So routes land in the same change list as our
// records.
#pragma once

#include "kvfwku/tRuntime.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVMRX100
{

class tPrimitiveSettingsManager final : public nKVRTE220::iDescriptivePrimitiveSettingsManager
{
public:
    static inline tClassKey<tPrimitiveSettingsManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // It owns neither the runtime nor the change list.
    tPrimitiveSettingsManager(tWideView hostName, nKVRTL110::iRuntime& runtime,
                              nKVRTL100::iRuntimeSpecificationChangeList& changeList)
        : _hostName(hostName), _runtime(runtime), _changeList(changeList)
    {}

    uint32_t isRemoteHost(tStatus2&) override;
    void getHostName(tCaseInsensitiveWString& out, tStatus2&) override;

    uint32_t allocateRuntimePrimitiveID(tStatus2&) override;
    void freeRuntimePrimitiveID(uint32_t id, tStatus2&) override;
    void addPrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, std::string_view supervisorClassName,
                              const nKVRTL100::tEnvironmentID&, tStatus2&) override;
    void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, const nKVRTL100::tEnvironmentID&, uint32_t mode,
                                 tStatus2&) override;
    void removePrimitiveSettings(uint32_t id, const nKVRTL100::tEnvironmentID&, tStatus2&) override;

    // Whoever finds a resource taken is told that calibration has it.
    uint32_t getDescriptionCode(tStatus2&) override { return ownerCode::calibration; }
    void getDescriptionText(tCaseInsensitiveWString& out, tStatus2&) override;
    uint32_t getDescriptionValue(tStatus2&) override { return 0; }

private:
    const tCaseInsensitiveWString _hostName;
    nKVRTL110::iRuntime& _runtime;
    nKVRTL100::iRuntimeSpecificationChangeList& _changeList;
};

}

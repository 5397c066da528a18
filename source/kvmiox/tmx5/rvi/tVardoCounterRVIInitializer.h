// Gives the counters of the timing chip their defaults and ranges on this family's chassis and controllers. The timing
// chip's library makes it by name, and calls it while its experts set up their attributes.
#pragma once

#include "kvtmx5ru/rviInitializers.h"

namespace nKVMEX100
{

class tVardoCounterRVIInitializer : public nKVTMX5X100::iCounterRVIInitializer
{
public:
    using tNames = nKVTMX5X100::tCounterNameTable;

    static inline tClassKey<tVardoCounterRVIInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCounterRVIInitializer>(this, key); }

    void initializeDeviceAttributes(const void*, iAttributeProvider&, tStatus2&) override;
    void initializeTimingAttributes(const nKVTMX5RLP100::tTMX5Caps&, iAttributeProvider&, tStatus2&) override;
    void initializeChannelAttributes(const void*, const void*, iAttributeProvider&, tStatus2&) override;

    // There is an operation for each kind of measurement. An unknown counter or kind gives internalFault, after the
    // settings that don't depend on them were installed.
    void initializeCountEdgesChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializePulseOutputChannel(uint32_t counter, uint32_t kind, const tNames&, iAttributeProvider&,
                                      tStatus2&) override;
    void initializePeriodChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializeFrequencyChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializeSemiPeriodChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializeTwoEdgeSeparationChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializePulseWidthChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializeLinearEncoderChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializeAngularEncoderChannel(uint32_t counter, const tNames&, iAttributeProvider&, tStatus2&) override;
    void initializePulseInputChannel(uint32_t counter, uint32_t kind, const tNames&, iAttributeProvider&,
                                     tStatus2&) override;
};

// Gives the counters their defaults and ranges on products that keep time. It adds time triggers, timestamps and what
// to do when the time is lost.
class tTimeAwareChassisCounterRVIInitializer : public tVardoCounterRVIInitializer
{
public:
    static inline tClassKey<tTimeAwareChassisCounterRVIInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tVardoCounterRVIInitializer>(this, key); }

    void initializeDeviceAttributes(const void*, iAttributeProvider&, tStatus2&) override;
    void initializeTimingAttributes(const nKVTMX5RLP100::tTMX5Caps&, iAttributeProvider&, tStatus2&) override;
    void initializeChannelAttributes(const void*, const void*, iAttributeProvider&, tStatus2&) override;
};

}

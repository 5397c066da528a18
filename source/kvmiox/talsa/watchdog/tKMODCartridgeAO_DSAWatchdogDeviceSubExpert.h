// The expiration states of a delta-sigma output module. No short task can write them, so the module is given them as
// codes, for all of its channels or for none. The expert of the chassis's watchdog has one of these for each such
// module.
#pragma once

#include "kvmior/records/watchdogRecords.h"
#include "kvmiox/tBaseKFPX_AO_DSACalibrationDataRetriever.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/tModuleBlocks.h"

namespace nKVMEX100
{

struct tKMODChannelExpirationState;
class tKMODCartridgeAO_DSAWatchdogChannelSubExpert;

class tKMODCartridgeAO_DSAWatchdogDeviceSubExpert : public tPlatformAllocated
{
public:
    tKMODCartridgeAO_DSAWatchdogDeviceSubExpert(const tExpertContext& chassis, const tGUID& module, tStatus2&);
    ~tKMODCartridgeAO_DSAWatchdogDeviceSubExpert();

    const tCaseInsensitiveWString& name() const { return _context.name; }
    // Takes the state of a channel, which has to outlive this object if this succeeds.
    void addChannel(tKMODChannelExpirationState&, tStatus2&);
    // Hands over the module's records. It refuses states that don't cover all channels in one way.
    void compile(tStatus2&);

private:
    const nKVMRX100::tModuleAOCaps& caps() const { return *_context.product->aoCaps.module; }
    void bindRecords(tStatus2&);
    void setUpBlocks(tStatus2&);
    // Converts the levels into codes, and answers the type of expiration that all channels have.
    int32_t collectCodes(tVector<uint32_t>& codes, tStatus2&);

    tExpertContext _context;
    tBaseKFPX_AO_DSACalibrationDataRetriever _retriever;
    // The channels by their numbers. One without a state is null.
    tVector<std::unique_ptr<tKMODCartridgeAO_DSAWatchdogChannelSubExpert>> _channels;
    tSettingsManager<nKVMRX100::tKMODCartridgeAO_DSAWatchdogSettings> _watchdog;
    tModuleBlocks _blocks;
};

}

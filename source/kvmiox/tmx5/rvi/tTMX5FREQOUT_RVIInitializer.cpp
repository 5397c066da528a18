// Gives the frequency output of the timing chip its defaults and ranges. The timing chip's library makes it by name.
#include "kvmiox/initializerFor/sheets/timingChipCounter.h"
#include "kvobxu/tClass.h"
#include "kvtmx5ru/rviInitializers.h"

namespace nKVMEX100
{
namespace
{

class tTMX5FREQOUT_RVIInitializer : public nKVTMX5X100::iFREQOUTRVIInitializer
{
public:
    static inline tClassKey<tTMX5FREQOUT_RVIInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iFREQOUTRVIInitializer>(this, key); }

    void initializeDeviceAttributes(iAttributeProvider&, tStatus2&) override {}

    void initializeChannelAttributes(const nKVTMX5X100::tFREQOUTChannelParameters* parameters,
                                     iAttributeProvider& provider, tStatus2& status) override
    {
        if (!parameters || !parameters->outputTerminal) report(status, statuses::missingObject);
        if (status.isError()) return;
        tInstaller{sheets::sheet<sheets::timingChip::frequencyOutputChannel>}(provider, status);
        installTextDefault(attributes::counterOutputTerminal, parameters->outputTerminal, provider, status);
    }

    void initializeTimingAttributes(const nKVTMX5X100::tFREQOUTTimingParameters* parameters,
                                    iAttributeProvider& provider, tStatus2& status) override
    {
        if (!parameters || !parameters->timingRecord) report(status, statuses::missingObject);
        tInstaller{sheets::sheet<sheets::timingChip::frequencyOutputTiming>}(provider, status);
    }
};

const tRegistration<tTMX5FREQOUT_RVIInitializer> registration{"nKVMEX100::tTMX5FREQOUT_RVIInitializer"};

}
}

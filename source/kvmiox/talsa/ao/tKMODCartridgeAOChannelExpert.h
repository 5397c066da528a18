// One output of a module in a task. It chooses the converter's range, and tells how values become calibrated codes. Its
// parent, the chassis's channel, knows where these go in a scan.
#pragma once

#include "kvaqxfu/outputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/ao/tAOOutputRange.h"

namespace nKVMEX100
{

class iCalibrationDataRetriever;

class tKMODCartridgeAOChannelExpert final : public tScalingChannelExpert,
                                            public virtual nKVEXS200::iOutputProviderExpert
{
public:
    using tDACSettings = nKVMRX100::tAORefactorDACSettings::tChannelRecord;

    static inline tClassKey<tKMODCartridgeAOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tScalingChannelExpert, iOutputProviderExpert>(this, key);
    }

    // Called before all else. The context and the retriever have to outlive the channel.
    void setUp(const tExpertContext&, iChannelExpert* parent, const tCaseInsensitiveWString& name,
               tWideView physicalName, uint32_t index, iCalibrationDataRetriever&, uint32_t dacSettingsID, tStatus2&);
    uint32_t getIndex() const { return _index; }

    // Chooses the converter's range, unless nothing has changed since the last time.
    void analyzeOutputRange(tStatus2&);
    // The record of the channel's converter, by the range that analyzeOutputRange has chosen.
    const tDACSettings& getDACSettings(double updateRate, int32_t syncRole, tStatus2&);
    // Builds the expression that turns the task's values into codes, by the range that analyzeOutputRange has chosen.
    void buildOutputScaling(tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    // Converts a code to its value, as a converter without errors would.
    double scaleForward(double code, uint32_t, uint32_t, bool&, tStatus2&) override;
    // Converts a value to its code, as a converter without errors would.
    double scaleInverse(double value, uint32_t, uint32_t, bool&, tStatus2&) override;

    const nKVEXS200::iOutputExpression* getOutputExpression(bool& changed, tStatus2&) override;

private:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;
    const nKVMRX100::tModuleAOCaps& caps() const;
    void addAttributes(tStatus2&);
    // Refuses an output that is to go on after the task.
    void requireIdleOutputOff(tStatus2&);
    // How much the output changes from one code to the next.
    double weightOfOneCode(tStatus2&);
    double highestReachedValue(double fullScale, tStatus2&) const;

    const tExpertContext* _context = nullptr;
    iCalibrationDataRetriever* _retriever = nullptr;
    uint32_t _index = 0;

    tMIOAttributeMap _map;
    tAOOutputRange _range;
    tU32Attribute _channelFlag{307};
    tEnumAttribute _terminalConfiguration{attributes::aoTerminalConfiguration};
    tEnumAttribute _usageType{attributes::aoUsageType};
    tEnumAttribute _voltageUnits{attributes::aoVoltageUnits};
    tEnumAttribute _currentUnits{attributes::aoCurrentUnits};
    tU32Attribute _setting6192{6192};
    tU32Attribute _setting304{304};
    tAttribute<tVector<double>> _coefficients{attributes::aoCalibrationCoefficients};
    tEnumAttribute _resolutionType{attributes::aoResolutionType};
    tDoubleAttribute _resolution{attributes::aoResolution};
    tTextAttribute _physicalName{attributes::physicalChannelName};
    tEnumAttribute _idleOutput{attributes::aoIdleOutputBehavior};
    tDoubleAttribute _pulseWidth{attributes::aoPulseWidth};
    tEnumAttribute _pulseWidthUnits{attributes::aoPulseWidthUnits};

    tDACSettings _dacSettings;
    nKVEXS200::tOutputLimitVerifyingExpression _limitCheck;
    nKVEXS200::tOutputLinearScaleExpression _calibration;
};

}

// A module's share of one analog-input channel. Its sub-experts coerce range, excitation, filter and the rest; it fills
// the channel's entry in the module's front-end record, and tells how raw codes become the channel's values.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvmiox/ai/channelInterfaces.h"
#include "kvmiox/ai/sensorSubExperts.h"
#include "kvmiox/ai/softwareQuarterBridge.h"
#include "kvmiox/ai/tAIAutoZeroSubExpert.h"
#include "kvmiox/ai/tAIFilterSubExpert.h"
#include "kvmiox/ai/tAIIntervalSubExpert.h"
#include "kvmiox/ai/tAIPowerSubExpert.h"
#include "kvmiox/talsa/tKMODCartridgeSelfCalConstantsRetrievalStrategy.h"

namespace nKVMEX100
{

class iCalibrationDataRetriever;
class tAIWiringSubExpert;
class tKMODCartridgeAIChannelExpert;

// What the channels of a module have to agree on. One of these goes through all of them, in scan order, and the first
// channel fills it.
struct tScanlistContext
{
    std::span<const std::unique_ptr<tKMODCartridgeAIChannelExpert>> scanlist;

    bool isFirst = true;
    std::optional<int32_t> timingMode{};
    std::optional<uint32_t> timingModeIndex{};
    std::optional<uint32_t> leadOffsetSwitch{};
    std::optional<uint32_t> moduleOption{};
    nKVMRX100::tFilterSettingsBlock filter{};
    int32_t autoZeroMode = 0;
    const nKVMRX100::tExcitationCapsEntry* excitation = nKVMRX100::excitations::empty;
    tCaseInsensitiveWString inputSource{};
};

// What the coercion of a channel's range has found.
struct tRangeAndScaling
{
    // Null after an error.
    const nKVMRX100::tKFPXScaledRange* range = nullptr;
    // The ends of the range, in its own unit.
    nKVMRX100::tLimits interval{};
    // How much of the range one code stands for.
    double codeWidth = 0;
};

class tKMODCartridgeAIChannelExpert final : public tScalingChannelExpert,
                                            public nKVEXS200::iInputProviderExpert,
                                            public iKMODAIChannelQueries,
                                            public iAITerminalSubExpertProvider
{
public:
    using tFrontEndChannel = nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel;
    using tPowerOutput = nKVMRX100::tAIScanningFrontEndSettings::tPowerOutput;

    static constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ai\\tKMODCartridgeAIChannelExpert";

    static inline tClassKey<tKMODCartridgeAIChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tKMODCartridgeAIChannelExpert();
    ~tKMODCartridgeAIChannelExpert() override;

    // Context and retriever outlive the channel. With auto-zeroing on by default, this and the destructor have the task
    // add and remove the companion channel, so the module's scan list changes meanwhile.
    void setUp(const tExpertContext&, iChannelExpert* parent, const tCaseInsensitiveWString& name,
               const nKVEXL200::tPhysicalChannelConfiguration&, iCalibrationDataRetriever*, uint32_t frontEndID,
               tStatus2&);
    // Takes the product number of the accessory on the channel's connector. 0 stands for none.
    void setAccessory(uint32_t productNumber) { _accessory = productNumber; }

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    bool hasOwnConverter(tStatus2&) override;
    tAITerminalSubExpert& getTerminalSubExpert() override { return _terminal; }

    // Whether the channel only serves others, and isn't their ground reference.
    bool isCompanionChannelNeeded(tStatus2&);
    // Answers when the ground is read for auto-zeroing: one of autoZeroCode.
    uint32_t computeAutoZeroModeCode(tStatus2& status) { return _autoZero.computeAutoZeroModeCode(status); }
    uint32_t getMeasurementTypeIndex(tStatus2& status) const { return _terminal.getMeasurementTypeIndex(status); }
    // Tells when the channel is converted within the scan, in seconds, without the delay that all channels have.
    void setChannelClockValue(double, tStatus2&);
    tAIFilterSubExpert& getFilterSubExpert() { return _filter; }
    // Answers the filter that the last verification has chosen.
    const nKVMRX100::tFilterSettingsBlock& getFilterSettings() const { return _filterSettings; }
    // Answers the range that the last verification has chosen.
    const nKVMRX100::tKFPXScaledRange* getChosenRange() const { return _interval.chosenRange(); }

    // Coerces excitation and range.
    tRangeAndScaling computeRangeAndScaling(tStatus2&);
    // The scale between the channel and the user, if there is one.
    iChannelExpertScaler* getChildScaler(tStatus2& status) { return _childScaler(status); }
    iCalibrationDataRetriever* getCalibrationDataRetriever() const { return _retriever; }
    // From a raw code to the unit of the range, and back. A value beyond the range is an error, or with `clamp` its
    // end.
    double scaleForward(double code, uint32_t boundKind, uint32_t clamp, bool& inverted, tStatus2&) override;
    double scaleInverse(double value, uint32_t boundKind, uint32_t clamp, bool& inverted, tStatus2&) override;

    // The rest are the steps of a verification, in their order. This one tells the chassis how wide the samples are.
    void setADCDataWidthAttribute(tStatus2&);
    // Coerces the channel's settings, and fills its entry in the front-end record from them.
    void fillFrontEndRecord(tScanlistContext&, tFrontEndChannel&, tPowerOutput&, double sampleRate, tStatus2&);
    // Prepares the way from raw codes to values. The gain is that of the module's clock, since the codes of some
    // converters depend on their rate.
    void commitInputExpression(double gain, tStatus2&);
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

private:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

    void addOwnAttributes(tStatus2&);
    void installDefaults(tStatus2&);
    // Whether the channel has the attribute. That depends on the module, and often on what the channel measures.
    bool _isAvailable(uint32_t id, tStatus2&);
    bool hasCustomTimingModes(tStatus2&) const;
    uint32_t coldJunctionConstantCount() const;
    iAttribute* wiringAttribute(uint32_t id, tStatus2&);

    tMeasurement measurement(tStatus2&) const;
    tIntervalInputs intervalInputs(const tMeasurement&, tStatus2&);
    double keepInRange(double value, const nKVMRX100::tLimits&, bool clamp, bool& inverted, tStatus2&) const;
    void calibrate(double gain, tStatus2&);
    void buildExpression(const nKVEXS200::iInputExpression* raw, double gain, tStatus2&);

    void verifyAgainstScanlist(tScanlistContext&, tStatus2&);
    void verifyColdJunctionUse(const tScanlistContext&, tStatus2&) const;
    void fillSensorSettings(const tMeasurement&, const tScanlistContext&, tFrontEndChannel&, tStatus2&);
    void followShuntLocation(tStatus2&);
    void fillThresholds(tFrontEndChannel&, tStatus2&);
    uint32_t computeThresholdCode(tDoubleAttribute&, const nKVMRX100::tLimits& channelRange, tStatus2&);
    void fillCalibrationWords(tFrontEndChannel&, tStatus2&);
    void checkAccessoryRules(const tMeasurement&, tStatus2&);
    void offerColdJunctionConstants(tStatus2&);

    const tExpertContext* _context = nullptr;
    const nKVMRX100::tModuleAICaps* _ai = nullptr;
    nKVEXL200::iChannelTaskFacade* _channels = nullptr;
    iCalibrationDataRetriever* _retriever = nullptr;
    uint32_t _frontEndID = 0;
    uint32_t _accessory = 0;
    // An attribute of the chassis's link. It is 0 for a channel that only serves others.
    tU32Attribute* _takesPartInChecks = nullptr;

    tMIOAttributeMap _map;
    tAITerminalSubExpert _terminal;
    tAICouplingSubExpert _coupling;
    tAIResistanceSubExpert _resistance;
    tAIBridgeSubExpert _bridge;
    tAICurrentSubExpert _current;
    tAIFilterSubExpert _filter;
    tAIExcitationSubExpert _excitation;
    tAIIntervalSubExpert _interval;
    tAIAutoZeroSubExpert _autoZero;
    tAIPowerSubExpert _power;
    // Made when somebody asks for the wiring.
    std::unique_ptr<tAIWiringSubExpert> _wiring;

    tEnumAttribute _timingMode{attributes::adcTimingMode};
    tU32Attribute _timingModeIndex{attributes::adcTimingModeIndex};
    tTextAttribute _cjcChannelName{attributes::cjcChannelName};
    tEnumAttribute _calibrationStep{attributes::calibrationStepKind};
    tEnumAttribute _cjcCapability{attributes::cjcCapability};
    tEnumAttribute _cjcSensorType{attributes::cjcSensorType};
    tU32Attribute _setting104{104};
    tDoubleAttribute _delay{attributes::aiChannelDelay};
    tEnumAttribute _delayUnits{attributes::aiChannelDelayUnits};
    tU32Attribute _setting6392{6392};
    tDoubleAttribute _setting6168{6168};
    tEnumAttribute _nativeUnits{attributes::aiNativeUnits};
    tU32Attribute _thresholdErrorsReported{attributes::thresholdErrorsReported};
    tDoubleAttribute _lowerThreshold{attributes::lowerThreshold};
    tDoubleAttribute _upperThreshold{attributes::upperThreshold};
    tU32Attribute _leadOffsetSwitch{attributes::leadOffsetSwitch};
    tU32Attribute _channelOption{attributes::aiChannelOption};
    tU32Attribute _moduleOption{attributes::aiModuleOption};
    tAttribute<tVector<double>> _coefficients{attributes::aiCalibrationCoefficients};
    tAttribute<tVector<int32_t>> _coldJunctionConstants{attributes::aiSelfCalibrationConstants};
    tTextAttribute _sensorRangeClass{attributes::sensorRangeInitializerClass};
    tDoubleAttribute _clockValue{attributes::aiChannelClockValue};
    tU32Attribute _setting10748{10748};

    std::optional<tKMODCartridgeSelfCalConstantsRetrievalStrategy> _coldJunctionReader;
    nKVMRX100::tFilterSettingsBlock _filterSettings;

    // The steps on the way from a raw code to a value. A channel uses those that it needs, and _expression is the last.
    nKVEXS200::tInputPolynomialScaleExpression _calibrated;
    tSoftwareQuarterBridgeCompletionScaleExpression _completed;
    nKVEXS200::tInputLinearScaleExpression _excited;
    nKVEXS200::tInputPowerScaleExpression _powerReading;
    const nKVEXS200::iInputExpression* _expression = nullptr;
};

}

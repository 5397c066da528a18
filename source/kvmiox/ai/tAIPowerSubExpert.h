// The output of a module that supplies power and reads back what it delivers. Such a channel counts as an analog input.
// Its settings can be changed, and its state read, while the task holds the hardware: both go to the module at once. On
// every other module the attributes are there, but do nothing.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/inputExpressions.h"
#include "kvaqxfu/taskStateObservers.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMRX100
{
struct tPowerCaps;
struct tSetpointScale;
}

namespace nKVMEX100
{

struct tExpertContext;

class tAIPowerSubExpert final : nKVEXL200::iAttributeCommittalStrategy,
                                nKVEXL200::iAttributeRetrievalStrategy,
                                nKVSYN100::iTaskStateObserver
{
public:
    ~tAIPowerSubExpert() override;

    void initialize(const tExpertContext&, tMIOAttributeMap&, uint32_t frontEndID, tStatus2&);

    // Fills the output's part of the front end's record. The module has to supply power.
    void computePowerSettings(nKVMRX100::tAIScanningFrontEndSettings::tPowerOutput&, tStatus2&);
    // Tells the expression how codes become volts and amperes. The module has to supply power.
    void setInputScaling(nKVEXS200::tInputPowerScaleExpression&, tStatus2&);

private:
    void commit(iAttribute&, tStatus2&) override;
    void retrieve(iAttribute&, tStatus2&) override;
    void taskStateChanged(nKVSYN100::tTaskState, tStatus2&) override;

    uint32_t setpointCode(tDoubleAttribute&, uint32_t fractionBits, const nKVMRX100::tSetpointScale&, tStatus2&) const;
    void send(uint32_t operation, uint32_t word, tStatus2&);

    const nKVMRX100::tPowerCaps* _caps = nullptr;
    nKVEXL200::iChannelTaskFacade* _task = nullptr;
    nKVSYN100::iTaskStateObserverRegistrar* _registrar = nullptr;
    uint32_t _frontEndID = 0;

    tDoubleAttribute _voltage{attributes::powerFirstSetpoint};
    tDoubleAttribute _current{attributes::powerSecondSetpoint};
    tU32Attribute _outputSetting{attributes::powerOutputSetting};
    tEnumAttribute _outputState{attributes::powerOutputState};
    tEnumAttribute _idleBehavior{attributes::powerIdleOutputBehavior};
    tAttribute<tVector<double>> _voltageScaling{attributes::powerFirstReadbackScaling};
    tAttribute<tVector<double>> _currentScaling{attributes::powerSecondReadbackScaling};
    tEnumAttribute _sense{attributes::powerSense};
    tU32Attribute _reset{attributes::powerReset};
    tU32Attribute _codeMode{attributes::powerSetpointCodeMode};
    tU32Attribute _readsTemperature{attributes::temperatureReadEnable};
    tU32Attribute _temperature{attributes::rawTemperature};
    tU32Attribute _setting4118{attributes::powerSetting4118};
};

}

// The timing of digital output on the timing chip: on demand, or by a sample clock whose rate may change as it runs.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiox/tUpdateRateCommittalStrategy.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

namespace nKVMEX100
{

class tTMX5CDIOOutputTimingExpert final : public tTMX5CDIOTimingExpert
{
public:
    static inline tClassKey<tTMX5CDIOOutputTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5CDIOTimingExpert>(this, key); }
    tClass getClass(tStatus2&) const override;

    tTMX5CDIOOutputTimingExpert();

    void setTransferID(uint32_t id) override { _controller.settings.controller.transferID = id; }
    void setDataID(uint32_t id) override { _controller.settings.controller.dataID = id; }
    // Takes the primitive that the engine has give the lines their first values.
    void setPrimingID(uint32_t id) { _controller.settings.controller.primingID = id; }

private:
    static const tDirection output;

    const tSettingsRegistration& _controllerRecord() const override { return _controller; }
    void _bindController(tStatus2&) override;
    void _initializeParts(tStatus2&) override;
    void _finishInitialization(tStatus2&) override;
    uint32_t _chooseEngine(tStatus2&) override;
    void _onRateCoerced(tStatus2&) override;
    void _commitController(bool isBuffered, tStatus2&) override;
    void _withdrawController(tStatus2& status) override { _controller.uncommit(status); }
    void _addRoutes(tStep, tControlList&, tStatus2&) override;

    template <class T> uint32_t takeFastEngine(uint32_t settingID, T setting, uint32_t line, tStatus2&);
    // Tells the engine how many samples to put out.
    void fillSampleCounts(bool isBuffered, tStatus2&);
    void fillControllerRecord(bool isBuffered, tStatus2&);

    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings> _controller;
    tUpdateRateCommittalStrategy _rateCommittal;
    tU32Attribute _allowsDefaultRate{attributes::allowDefaultSampleClockRate};
};

}

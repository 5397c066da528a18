// The expert of one digital module in a task. The expert of the chassis is its parent: that moves the samples and has
// the timing, and collects the control operations that the module needs. The two tell each other things through the
// module's attributes.
#pragma once

#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/talsa/dio/tKMODCartridgeDIOChannelExpert.h"
#include "kvmiox/talsa/dio/tKMODCartridgeSerialDIOSubExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"

namespace nKVMEX100
{

class tTMX5CDIOTimingExpert;

class tKMODCartridgeDIODeviceExpert final : public tModuleDeviceExpert,
                                            public nKVEXL200::iAttributeProvider,
                                            private nKVEXL200::iAttributeCommittalStrategy,
                                            private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    static inline tClassKey<tKMODCartridgeDIODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpert>(this, key); }

    tKMODCartridgeDIODeviceExpert() : tModuleDeviceExpert(statuses::missingObject) {}

    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;

    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* getAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override { return nullptr; }

private:
    using tChannel = tKMODCartridgeDIOChannelExpert;

    static constexpr const char* sourceFile = "source\\kvmiox\\talsa\\dio\\tKMODCartridgeDIODeviceExpert";

    void _setUp(tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    // Called after the parent has compiled, which knows the engine and the layout of a scan by then.
    void _compile(tStatus2&) override;
    // Hides the two attributes that tell the module's status where it has none.
    iAttribute* _queryAttribute(uint32_t id, tStatus2&) override;

    const nKVMRX100::tModuleDIOCaps& caps() const { return *_context.product->dioCaps.module; }
    bool isSerial() const { return caps().portKind == portKind::serialModule; }
    bool hasLinePeriods() const { return caps().serial && caps().serial->linePeriods; }
    // Answers false, with an error, until the expert of the chassis is known.
    bool hasParent(tStatus2&) const;
    auto ownAttributes()
    {
        return listOf(&_slot, &_faultyChannels, &_portID, &_status, &_valueSteps, &_periodTicks, &_fifoID, &_position);
    }
    void installAttributes(tStatus2&);
    void nameModuleLines(tStatus2&) const;

    // The steps of the analysis: each coerces a setting that the module's lines share.
    tVector<uint32_t> coerceLinePeriods(tStatus2&);
    void coerceModuleValue(tStatus2&);
    void coerceFilter(int32_t timingType, tStatus2&);
    void checkFilter(tChannel&, int32_t timingType, tStatus2&) const;

    // Asks the running module for its status.
    void retrieve(iAttribute&, tStatus2&) override;
    // Tells the running module new line periods.
    void commit(iAttribute& linePeriod, tStatus2&) override;

    void withdraw(tStatus2&);
    void withdrawDataPath(tStatus2&);
    void withdrawFIFO(tStatus2&);
    // Compiles all channels, and answers what they want of the lines.
    tLineDirections compileChannels(bool isOnDemand, tStatus2&);
    // Whether samples go through a FIFO, and not one by one on demand.
    bool needsDataPath(tTMX5CDIOTimingExpert&, bool isOutput, tStatus2&);
    void checkRate(tTMX5CDIOTimingExpert&, bool isOutput, tStatus2&) const;
    tCaseInsensitiveWString sampleClockOf(nKVEXL200::iTimingExpert&, bool isOutput, tStatus2&) const;
    void compileInputPath(const tModuleClock&, tStatus2&);
    void compileOutputPath(const tModuleClock&, tStatus2&);
    void commitFIFO(bool isOutput, uint32_t bits, tStatus2&);
    void routeClock(size_t route, tWideView source, const tModuleClock&, tStatus2&);
    void commitFilter(tStatus2&);

    nKVDGX100::iDigControlProviderExpert* _collector = nullptr;

    tModuleBlocks _blocks;
    tSettingsManager<nKVMRX100::tKMODCartridgeLineFilterSettings> _filter;
    // The shortest pulse that passes the line filter, in ticks of the base rate. 0 while the filter is off.
    uint32_t _filterTicks = 0;
    // The directions of a parallel module's lines. A serial module has none.
    tKMODCartridgeParallelDIODirectionSubExpert _directions;
    // The routes by which the engine paces a parallel module.
    tRouteSet _clockRoutes;
    // The routes by which a serial module gets its pulses.
    tKMODCartridgeSerialDIOSubExpert _serial;

    tU32Attribute _slot{attributes::slotNumber};
    tTextListAttribute _faultyChannels{attributes::outputStatus2Channels};
    tU32Attribute _portID{attributes::dioImmediatePrimitiveID};
    tU32Attribute _status{attributes::dioModuleStatus};
    tU32Attribute _valueSteps{attributes::doModuleValueSteps};
    tAttribute<tVector<uint32_t>> _periodTicks{attributes::doLinePeriodTicks};
    tU32Attribute _fifoID{attributes::dioFifoSettingsID};
    tU32Attribute _position{attributes::serialModulePosition};

    tDigitalModule _forChannels{_context};
    tLinkedChannels<tChannel> _channels;
};

// The routes by which an engine paces a parallel module.
namespace parallelClockRoutes
{
enum
{
    convert,
    actionBitZero,
    update,
    actionBitOne
};
}

}

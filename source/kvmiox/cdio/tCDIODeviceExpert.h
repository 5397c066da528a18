// The generic expert of correlated digital tasks. It is for a chassis whose digital engine has no clock of its own, and
// only follows one from elsewhere, or the changes of its lines. It is its own timing expert. A product that uses it
// needs a sheet in the column cdioDeviceTiming, and none has one: those with the timing chip have their own experts, in
// tmx5/cdio.
#pragma once

#include "kvaqxfu/iTimingExpert.h"
#include "kvmiox/cdio/tWithCorrelatedParts.h"
#include "kvmiox/routeExperts.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tCDIODeviceExpert : public tWithCorrelatedParts<tMIODigDeviceExpert>,
                          public nKVEXL200::iTimingExpert,
                          public tControlProvider,
                          private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    static constexpr char sourceFile[] = "source\\kvmiox\\cdio\\tCDIODeviceExpert";

    static inline tClassKey<tCDIODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tMIODigDeviceExpert, iTimingExpert, iControlProviderExpert>(this, key);
    }

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

protected:
    void _initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void _compile(tStatus2&) override;
    std::unique_ptr<nKVDGX100::tDigChannelExpert> _createChannelExpert(tStatus2&) override;
    std::unique_ptr<nKVDGX100::iDigStreamBuilder> _createTimedStreamBuilder(uint32_t transfer, tStatus2&) override;
    virtual std::unique_ptr<nKVDGX100::iDigStreamBuilder> _createInputStreamBuilder(tStatus2&);

private:
    // Input and output are compiled by the same functions, which take the attributes and terms of one direction.
    struct tDirection;

    // Serves the attribute that tells whether samples were lost.
    void retrieve(iAttribute&, tStatus2&) override;

    // These are in tCDIODeviceExpert_compile.cpp. Each of the first four compiles one type of timing. The first answers
    // which digitalTransfer it has chosen.
    uint32_t compileChangeDetection(tStatus2&);
    void compileUnbufferedChangeDetection(tStatus2&);
    void compileOnDemand(tStatus2&);
    void compileClocked(tStatus2&);
    void compileBuffered(tStatus2&);
    void checkSampleClock(tStatus2&);
    void checkChannelsCanBeBuffered(tStatus2&);
    void routeSampleClock(tStatus2&);
    void takeSampleCount(tStatus2&);

    // These are in tCDIODeviceExpert_transfer.cpp.
    tDirection direction();
    void compileTransferOnDemand(tStatus2&);
    void compileBufferedTransfer(tStatus2&);
    void chooseMechanism(const tDirection&, tStatus2&);
    void checkBufferAgainstMechanism(const tDirection&, tStatus2&);
    void compileInputTransfer(const tDirection&, tStatus2&);
    void compileOutputTransfer(const tDirection&, tStatus2&);
    void chooseInputBufferSize(const tDirection&, tStatus2&);
    void chooseOutputBufferSize(const tDirection&, tStatus2&);
    void checkOutputFitsOnBoard(tStatus2&);
    void compileWaitMode(tStatus2&);

    tMIOAttributeMap _timingAttributes;
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tEnumAttribute _acquisitionType{attributes::acquisitionType};
    tU64Attribute _samplesPerChannel{attributes::samplesPerChannel};
    tDoubleAttribute _rate{attributes::sampleClockRate};
    tU32Attribute _allowsDefaultRate{attributes::allowDefaultSampleClockRate};
    tU64Attribute _inputBlockSize{attributes::inputBlockSize};
    tU64Attribute _outputBlockSize{attributes::outputBlockSize};
    tTextListAttribute _risingEdgeLines{attributes::risingEdgeLines};
    tTextListAttribute _fallingEdgeLines{attributes::fallingEdgeLines};
    tU32Attribute _overflow{attributes::inputOverflow};
    tU32Attribute _exportedSignalLine{attributes::exportedSignalLine};
    tEnumAttribute _exportedSignal{attributes::exportedSignal};

    tEdgeInvertibleInputRouteExpert _clock{attributes::sampleClockSource, attributes::sampleClockActiveEdge, true};
    tOutputRouteExpert _clockExport{attributes::sampleClockExportTerminals};
    tOutputRouteExpert _changeExport{attributes::changeDetectionExportTerminals};
};

}

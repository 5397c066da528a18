// A digital module's share of a channel: which of its lines the channel has, and the settings that are the module's
// own. Everything else is asked of the chassis's share, its parent.
#pragma once

#include "kvaqxfu/lineAttributes.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/dio/parallelLines.h"
#include "numbers/attributes.h"

namespace nKVDGX100
{
class tDigChannelExpert;
}

namespace nKVMEX100
{

// What the channels of a module know of it. The module's device expert holds this and fills it.
struct tDigitalModule
{
    const tExpertContext& context;
    // The directions of a parallel module's lines. Null on a serial module.
    tKMODCartridgeParallelDIODirectionSubExpert* directions = nullptr;
    nKVEXL200::iAttributeCommittalStrategy* periodCommittal = nullptr;
    uint32_t spiID = noRuntimePrimitiveID;
    bool filtersLines = false;

    // How many bits the module takes in a raw scan, and how many such words come before its own. Only a serial module
    // has other values than these.
    uint32_t wordBits = 32;
    uint32_t position = 0;
};

class tKMODCartridgeDIOChannelExpert final : public tChannelExpert,
                                             public nKVEXL200::iChannelExpertMultiAttributeAccessor,
                                             public nKVEXL200::iAttributeProvider,
                                             public nKVEXS200::iInputProviderExpert,
                                             public nKVEXS200::iOutputProviderExpert
{
public:
    using tLineNames = tVector<tCaseInsensitiveWString>;

    static inline tClassKey<tKMODCartridgeDIOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // Comes right after initialize. The two lists name the same lines, as the module and as the chassis calls them.
    void setUp(const tDigitalModule&, const tLineNames& ofModule, const tLineNames& ofChassis, tStatus2&);
    // Checks the lines, and tells the chassis's share of the channel which they are.
    void analyze(tStatus2&);
    // Finds the places of the lines in a raw scan, and adds the lines to those of the module's other channels.
    void compile(bool isOnDemand, tLineDirections&, tStatus2&);

    // The lines of the channel: bit n stands for line n of the module.
    uint32_t getLineMask() const { return _lineMask; }
    bool isOutput(tStatus2&);
    // For clocked output: has each line take its level from a FIFO of the chassis.
    void routeLines(tWideView source, nKVDGX100::iDigControlProviderExpert&, tStatus2&);
    void releaseLineRoutes(tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    // Finds an attribute of the channel. That for tristate is one of each line, and gives attributeLivesOnLines.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    void queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tAttributes&, tStatus2&) override;
    void queryChannelAttributePtr(uint32_t id, tAttributes&, tStatus2&) override;
    void expandChannelContext(uint32_t id, const tCaseInsensitiveWString& name, tNames&, tStatus2&) override;
    void expandEmptyChannelContext(uint32_t id, tNames&, tStatus2&) override;

    // Finds an attribute that the module itself has, whatever the direction of the channel.
    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* getAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override { return nullptr; }

    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;
    const nKVEXS200::iOutputExpression* getOutputExpression(bool& changed, tStatus2&) override;

    // The module has one value for all its channels. So its device expert refuses values that differ, and coerces them.
    tU32Attribute filterEnable{attributes::diFilterEnable};
    tDoubleAttribute filterPulseWidth{attributes::diFilterMinimumPulseWidth};
    tU32Attribute moduleValueEnable{attributes::doModuleValueEnable};
    tDoubleAttribute moduleValue{attributes::doModuleValue};
    tDoubleAttribute linePeriod{attributes::doLinePeriod};

private:
    // A line of the channel. Its tristate attribute also applies to a running task.
    struct tDIOLine final : nKVEXL200::iAttributeCommittalStrategy, tPlatformAllocated
    {
        void commit(iAttribute&, tStatus2&) override;
        void copyToChassis(tStatus2&);

        const nKVMRX100::tChannelCaps* record = nullptr;
        uint32_t bit = 0;
        uint8_t firstLineOfPort = 0;
        tCaseInsensitiveWString name;
        tCaseInsensitiveWString chassisName;
        tU32Attribute tristate{attributes::tristate};
        tU32Attribute* chassisTristate = nullptr;
        tKMODCartridgeParallelDIODirectionSubExpert* directions = nullptr;
        tRoute route;
    };

    struct tPossibleDirections
    {
        bool input = true;
        bool output = true;
    };

    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

    const nKVMRX100::tModuleDIOCaps& caps() const { return *_module->context.product->dioCaps.module; }
    auto ownAttributes()
    {
        return listOf(&_names, &moduleValueEnable, &moduleValue, &linePeriod, &filterEnable, &filterPulseWidth);
    }
    void addLine(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& chassisName, iAttribute* tristate,
                 tStatus2&);
    void checkLinesCanServe(tStatus2&);
    void tellChassisOfLines(tStatus2&);
    void splitPorts(nKVDGX100::tDigChannelExpert& ofChassis, bool isOnDemand, tStatus2&);
    void placeSerialWord(nKVDGX100::tDigChannelExpert& ofChassis, bool isOnDemand, tStatus2&);
    tVector<uint32_t> waveformPlaces(tStatus2&) const;

    tPossibleDirections possibleDirections(tStatus2&) const;
    // The line of that name, or all lines of a port. Empty for a name that the module lacks.
    nKVMRX100::tChannelList linesNamed(tWideView) const;
    // The lines that a full name stands for, as a mask. Nothing for the name of another device.
    std::optional<uint32_t> linesMeantBy(const tCaseInsensitiveWString& name) const;
    bool isMeantBy(const tCaseInsensitiveWString& name) const { return linesMeantBy(name) == _lineMask; }
    // Finds an attribute of the channel. It is null, without an error, for one that lives on lines.
    iAttribute* queryUnlessOnLines(uint32_t id, bool& livesOnLines, tStatus2&);
    // Visits the channel's lines of that name, or asks the chassis when the name isn't the module's.
    template <class Visit, class AskChassis>
    void forTristates(const tCaseInsensitiveWString& name, tStatus2&, Visit, AskChassis);
    void addFullName(tWideView line, tNames&, tStatus2&) const;

    const tDigitalModule* _module = nullptr;
    iChannelExpertMultiAttributeAccessor* _chassisLines = nullptr;
    tEnumAttribute* _type = nullptr;
    tU32Attribute* _inputFlag = nullptr;

    tVector<std::unique_ptr<tDIOLine>> _lines;
    uint32_t _lineMask = 0;
    tTextListAttribute _names{attributes::physicalChannelName};

    tKMODCartridgeParallelDIScaleExpression _splitInput;
    tKMODCartridgeParallelDOScaleExpression _splitOutput;
    const nKVEXS200::iInputExpression* _input = nullptr;
    const nKVEXS200::iOutputExpression* _output = nullptr;
    bool _inputIsNew = false;
    bool _outputIsNew = false;
};

// The bit of a line in the module's masks, which count the lines of all ports.
uint32_t bitOfLine(const nKVMRX100::tModuleDIOCaps&, const nKVMRX100::tChannelCaps& line);

}

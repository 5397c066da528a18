// What only a parallel digital module has, whose lines each have a wire to the chassis: a record that says which of
// them drive, and the way from a channel's value to the module's byte in a port of the chassis.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/tSettingsManager.h"

namespace nKVEXL200
{
class iTaskFacade;
}

namespace nKVDGX100
{
class iDigControlProviderExpert;
}

namespace nKVMEX100
{

struct tExpertContext;
class tModuleBlocks;

// What the channels of a module want of its lines. Bit n stands for line n.
struct tLineDirections
{
    uint32_t inputs = 0;
    uint32_t outputs = 0;
    uint32_t tristated = 0; // the inputs too
    uint32_t channelFlag = 0;
};

class tKMODCartridgeParallelDIODirectionSubExpert
{
public:
    void initialize(const tExpertContext&, const tModuleBlocks&, tStatus2&);
    void configure(const tLineDirections&, tStatus2&);
    // Once the blocks are committed.
    void collectOperations(nKVDGX100::iDigControlProviderExpert&, tStatus2&) const;

    uint32_t getTristatedLines() const { return _manager.settings.direction.tristatedLines; }
    // At once, when the task holds the module.
    void updateTristate(uint32_t toTristate, uint32_t toDrive, tStatus2&);

private:
    void setTristated(uint32_t lines);

    nKVEXL200::iTaskFacade* _task = nullptr;
    const tModuleBlocks* _blocks = nullptr;
    tSettingsManager<nKVMRX100::tKMODCartridgeDIODirectionSettings> _manager;
};

// For each of the module's ports that the channel has lines in.
struct tKMODCartridgeParallelDIOScaleExpression
{
    void addLine(uint32_t byteOfChassisPort, uint8_t lineMask, uint8_t firstLineOfPort, tStatus2&);

    tVector<uint32_t> byteOffsets;
    tVector<uint8_t> lineMasks;
    tVector<uint8_t> shifts;
    // Of the channel's lines, in their order.
    tVector<uint32_t> waveformBitOffsets;
};

struct tKMODCartridgeParallelDIScaleExpression final : nKVEXS200::iInputExpression,
                                                       tKMODCartridgeParallelDIOScaleExpression
{
    std::unique_ptr<nKVSCL100::iInputScaler> createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    const iInputExpression* ofChassis = nullptr;
};

struct tKMODCartridgeParallelDOScaleExpression final : nKVEXS200::iOutputExpression,
                                                       tKMODCartridgeParallelDIOScaleExpression
{
    std::unique_ptr<nKVSCL100::iOutputScaler> createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    const iOutputExpression* ofChassis = nullptr;
};

}

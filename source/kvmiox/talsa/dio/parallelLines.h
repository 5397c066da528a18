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

// What the channels of a module want of its lines. In all masks, bit n stands for line n.
struct tLineDirections
{
    uint32_t inputs = 0;
    uint32_t outputs = 0;
    // The lines that nothing drives. Inputs are among them.
    uint32_t tristated = 0;
    uint32_t channelFlag = 0;
};

// Owns the record of the directions, and changes it for a running task.
class tKMODCartridgeParallelDIODirectionSubExpert
{
public:
    void initialize(const tExpertContext&, const tModuleBlocks&, tStatus2&);
    // Hands the record to the task, or withdraws it when there is no line.
    void configure(const tLineDirections&, tStatus2&);
    // Needs the blocks to be committed.
    void collectOperations(nKVDGX100::iDigControlProviderExpert&, tStatus2&) const;

    uint32_t getTristatedLines() const { return _manager.settings.direction.tristatedLines; }
    // Also changes the lines at once when the task holds the module.
    void updateTristate(uint32_t toTristate, uint32_t toDrive, tStatus2&);

private:
    void setTristated(uint32_t lines);

    nKVEXL200::iTaskFacade* _task = nullptr;
    const tModuleBlocks* _blocks = nullptr;
    tSettingsManager<nKVMRX100::tKMODCartridgeDIODirectionSettings> _manager;
};

// Where a channel's lines are in a raw scan. The three lists have an entry for each port of the module with such lines.
struct tKMODCartridgeParallelDIOScaleExpression
{
    // Adds a line, and its port if that is new.
    void addLine(uint32_t byteOfChassisPort, uint8_t lineMask, uint8_t firstLineOfPort, tStatus2&);

    tVector<uint32_t> byteOffsets;
    tVector<uint8_t> lineMasks;
    tVector<uint8_t> shifts;
    // The place of each of the channel's lines in a waveform.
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

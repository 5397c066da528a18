// An analog input of a task, in the terms of its range. The experts deliver the volts at the converter; it is the
// framework that knows of the shunt or the excitation in front of it.
#pragma once

#include "kvaqxfu/tTask.h"
#include "kvmiorlp/tProductDescriptor.h"

class tInputChannel
{
public:
    tInputChannel(nKVEXL200::tTask& task, tWideView name, const nKVMRX100::tModuleAICaps& ai,
                  const nKVMRX100::tChannelCaps& caps, tStatus2& status)
        : _task(task), _name(name.units()), _ai(ai), _caps(caps), _status(status)
    {}

    // These fill in what the user hasn't set. The widest range depends on all the other settings, and only the experts
    // know how: so they are asked for a range that any can hold, the task is verified, and they tell their limits.
    void chooseUsageType();
    void chooseExcitation();
    void askForAnyRange();
    void askForWidestRange();

    // Of the verified task.
    void learnRange();
    // 0 is the low end of the range, 1 the high one. An input without ranges counts as one from 0 to 1.
    double at(double fraction) const { return _low == _high ? fraction : _low + (_high - _low) * fraction; }
    double fromVolts(double) const;
    // "voltage from -10 to 10 V"
    std::string describe();

private:
    bool has(uint32_t id);
    bool isSet(uint32_t id);
    template <class T> T get(uint32_t id);
    void set(uint32_t id, const nKVVLU100::iValue&);
    bool usageIsIn(const nKVMRX100::tUsageTypeList&);

    nKVEXL200::tTask& _task;
    std::u16string _name;
    const nKVMRX100::tModuleAICaps& _ai;
    const nKVMRX100::tChannelCaps& _caps;
    tStatus2& _status;

    bool _leavesRangeToUs = false;
    double _low = 0;
    double _high = 0;
    int16_t _unit = rangeUnit::volts;
    double _voltsPerUnit = 1;
    // Not 0: the resistance is one arm of a bridge, and this is the other.
    double _completionOhms = 0;
};

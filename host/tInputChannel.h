// An analog input of a task, in the unit of its range. The experts deliver the volts at the converter. It is the
// framework that knows of the shunt or the excitation in front of it, so this class stands in for that part.
#pragma once

#include "kvaqxfu/tTask.h"
#include "kvmiorlp/tProductDescriptor.h"

// Call the functions in the order in which they stand here.
class tInputChannel
{
public:
    tInputChannel(nKVEXL200::tTask& task, tWideView name, const nKVMRX100::tModuleAICaps& ai,
                  const nKVMRX100::tChannelCaps& caps, tStatus2& status)
        : _task(task), _name(name.units()), _ai(ai), _caps(caps), _status(status)
    {}

    void chooseUsageType();
    // Turns on the first excitation that suits the measurement, unless the user has set one.
    void chooseExcitation();
    // Reads the range from the verified task.
    void learnRange();
    // Converts a share of the range to a value: 0 gives the low end, and 1 the high one. An input without ranges counts
    // as one from 0 to 1.
    double at(double fraction) const { return _low == _high ? fraction : _low + (_high - _low) * fraction; }
    // Converts the volts at the converter to the unit of the range.
    double fromVolts(double) const;
    // Answers a text such as "voltage from -10 to 10 V".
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

    double _low = 0;
    double _high = 0;
    int16_t _unit = rangeUnit::volts;
    double _voltsPerUnit = 1;
    // Not 0 when the resistance that is measured is one arm of a bridge. This is then the other arm.
    double _completionOhms = 0;
};

// The base of the retrievers that take a module's calibration constants from the store's copy of its EEPROM. Tasks use
// the constants of the last self-calibration, which an external calibration replaces too.
#pragma once

#include "kvmiox/expertInterfaces.h"

namespace nKVMEX100
{

class tKFPXCalibrationDataRetriever : public virtual iCalibrationDataRetriever
{
public:
    void initialize(nKVDVC100::IcfsObjectEZPtr configuration, const nKVMRX100::tProductDescriptor*, tStatus2&) override;
    void load(tStatus2&) override;

protected:
    // The line between codes and values, in the unit of the range.
    struct tConstants
    {
        double gain = 0;   // By this much the value rises from one code to the next.
        double offset = 0; // This is the value at code 0.
    };

    // Reads one entry, whose two numbers are stored without the given powers of ten. An entry that isn't there, or one
    // with a gain of 0, is reported as eepromUnreadable.
    tConstants _constants(size_t entry, int32_t gainExponent, int32_t offsetExponent, tStatus2&) const;
    void _reportUnreadable(tStatus2&) const;
    // Answers the channel's number on its module, or nothing for a channel that isn't in the list.
    static std::optional<size_t> _channelNumberOf(nKVEXL200::iChannelExpert&, nKVMRX100::tChannelList, tStatus2&);
    // Appends the coefficients of a line, the offset first.
    static void _appendLine(tVector<double>& out, double offset, double gain, tStatus2&);

    const nKVMRX100::tProductDescriptor* _product = nullptr;
    // A simulated device has no EEPROM, and a perfect converter.
    bool _isSimulated = false;
    // The constants alone, as they lie in the image of the EEPROM.
    tVector<uint8_t> _calibrationData;

private:
    tVector<uint8_t> _storedImage(tStatus2&) const;

    nKVDVC100::IcfsObjectEZPtr _configuration;
    tGUID _device;
};

}

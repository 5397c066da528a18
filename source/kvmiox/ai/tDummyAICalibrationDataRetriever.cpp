// Serves the modules that keep no calibration constants. Their converters count as ideal.

#include "kvkiwano/configurationStore.h"
#include "kvmiox/ai/tAIIntervalSubExpert.h"
#include "kvmiox/expertInterfaces.h"

#include <cmath>

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tDummyAICalibrationDataRetriever";

// Answers one limit of the channel's range. A missing or wrongly typed attribute leaves the error
// of typedAttribute and the answer 0.
double endOfRange(nKVEXL200::iChannelExpert& channel, uint32_t id, uint32_t line, tStatus2& status)
{
    tDoubleAttribute* end = typedAttribute<double>(channel, id, status);
    if (!end) return 0;
    // The reading gets a status of its own, so that its failure reaches the caller as
    // internalFault with the caller's line, and not as the attribute's own error.
    tStatus2 reading;
    const double value = end->getValue(reading);
    if (reading.isError()) report(status, statuses::internalFault, sourceFile, line);
    return value;
}

class tDummyAICalibrationDataRetriever final : public iAICalibrationDataRetriever,
                                               public iHardwareCalibrationDataRetriever
{
public:
    static inline tClassKey<tDummyAICalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iAICalibrationDataRetriever, iHardwareCalibrationDataRetriever>(this, key);
    }

    void initialize(nKVDVC100::IcfsObjectEZPtr configuration, const nKVMRX100::tProductDescriptor* product,
                    tStatus2& status) override
    {
        if (status.isError()) return;
        // The first product that isn't null stays, and a later call can't replace it.
        if (!_product) _product = product;
        if (!_product) report(status, statuses::internalFault, sourceFile, 45);
        if (!configuration) report(status, statuses::missingObject);
        if (!status.isError())
            _isSimulated = nKVMRX100::getDVHAttributeU32(configuration, storeProperty::isSimulated, status) != 0;
    }

    void load(tStatus2&) override {}

    void getCalibrationCoefficients(tVector<double>& out, tStatus2& status) override
    {
        if (!status.isError()) out.appendAll(std::array{0.0, 0.0});
        checkAllocation(out, status);
    }

    void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert& channel, tStatus2& status) override
    {
        // The error reported here leads to the return below, before a null product or module
        // record would be dereferenced.
        if (!_product || !_product->aiCaps.module) report(status, statuses::internalFault);
        const double low = endOfRange(channel, attributes::aiRangeLow, 92, status);
        const double high = endOfRange(channel, attributes::aiRangeHigh, 95, status);
        if (status.isError()) return;

        const nKVMRX100::tModuleAICaps& ai = *_product->aiCaps.module;
        // Left-justified codes have empty low bits, and each of them halves the step between
        // neighbouring codes. With 4 bytes and a resolution of 24 bits the padding is 8 * 4 - 24 =
        // 8, so ldexp divides the code width by 256. Codes that aren't left-justified have padding
        // 0 and keep the width.
        const int padding = ai.leftJustifiedBytes ? static_cast<int>(8 * ai.leftJustifiedBytes - ai.resolution) : 0;
        out.appendAll(std::array{0.0, std::ldexp(codeWidthOf(high - low, ai.resolution, _isSimulated), -padding)});
        checkAllocation(out, status);
    }

    // Replaces what the list held, whereas the two methods above append to it.
    void getHardwareCalibrationData(nKVEXL200::iChannelExpert&, tVector<uint64_t>& out, tStatus2& status) override
    {
        if (!status.isError()) out = {0, 0};
        checkAllocation(out, status);
    }

private:
    // Borrowed from the caller of initialize and not freed here, so the descriptor must outlive
    // this object.
    const nKVMRX100::tProductDescriptor* _product = nullptr;
    bool _isSimulated = true;
};

const tRegistration<tDummyAICalibrationDataRetriever> registration{"nKVMEX100::tDummyAICalibrationDataRetriever"};
const tAbstractRegistration<iAICalibrationDataRetriever> retriever{"nKVMEX100::iAICalibrationDataRetriever"};

}
}

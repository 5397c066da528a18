#include "kvmiox/talsa/tKMODCartridgeSelfCalConstantsRetrievalStrategy.h"

#include "kvfwku/parameterBlocks.h"
#include "numbers/controls.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

void tKMODCartridgeSelfCalConstantsRetrievalStrategy::retrieve(iAttribute& attribute, tStatus2& status)
{
    constexpr char sourceFile[] = "source\\kvmiox\\talsa\\tKMODCartridgeSelfCalConstantsRetrievalStrategy";
    if (status.isError()) return;
    if (_task.isDeviceReadRefused(status)) report(status, statuses::constantsNotReadableNow, sourceFile, 62);

    nKVRTL100::tFixedSizeControlParameterBlock in(sizeof _slot, status);
    nKVRTL100::tFixedSizeControlParameterBlock out(_count * sizeof(int32_t), status);
    in.writeU16(_slot, status);
    if (status.isError()) return;
    _task.queryControlOperation({_primitiveID, controls::primitive::getSelfCalibrationConstants}, &in, &out, status);

    tVector<int32_t> constants;
    constants.resize(_count);
    for (int32_t& constant : constants) constant = out.readI32(status);
    checkAllocation(constants, status);
    if (auto* list = castTo<tAttribute<tVector<int32_t>>>(&attribute, status))
        list->setValueIfChanged(constants, status);
}

}

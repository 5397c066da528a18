// Reads the constants of a module that calibrates itself. They come from the module, each time that they are asked for.
#pragma once

#include "kvaqxfu/iChannelExpert.h"

namespace nKVMEX100
{

class tKMODCartridgeSelfCalConstantsRetrievalStrategy final : public nKVEXL200::iAttributeRetrievalStrategy
{
public:
    // The primitive is the module's front end, and the slot counts from 0.
    tKMODCartridgeSelfCalConstantsRetrievalStrategy(nKVEXL200::iChannelTaskFacade& task, uint32_t primitiveID,
                                                    uint16_t slot, uint32_t count)
        : _task(task), _primitiveID(primitiveID), _slot(slot), _count(count)
    {}

    // The attribute has to be a list of int32_t.
    void retrieve(nKVEXL200::iAttribute&, tStatus2&) override;

private:
    nKVEXL200::iChannelTaskFacade& _task;
    uint32_t _primitiveID;
    uint16_t _slot;
    uint32_t _count;
};

}

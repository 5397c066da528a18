// Control operations as the simulation sees them: bytes in, bytes and a code out.
#pragma once

#include "kvfwku/parameterBlocks.h"
#include "sim/tScript.h"

namespace nSimulation
{

// The bytes of a block. Empty for no block.
tBytes contentOf(const nKVRTL100::iControlParameterBlock*);
// Reports the answer's code, and fills the block, if there is one. Too short a block gives the warning replyTooSmall.
void deliver(const tAnswer&, nKVRTL100::iControlParameterBlock*, tStatus2&);

// What a device's kernel driver makes of an operation. A device that isn't there has lost its connection.
tAnswer controlDevice(std::string_view host, const tGUID& device, uint32_t code, const tBytes& in);

}

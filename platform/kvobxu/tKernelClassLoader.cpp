#include "kvobxu/tKernelClassLoader.h"

#include "kvdiagu/tReport.h"
#include "sim/tKernelComponent.h"

namespace nKVOBX100
{

struct tLibrary : tPlatformAllocated
{
    nSimulation::tKernelHold hold;
};

tLibrary* tKernelClassLoader::load(std::string_view className, tStatus2& status)
{
    if (status.isError()) return nullptr;
    nSimulation::tKernelHold hold = nSimulation::tKernelAddress().take("load class", className, status);
    return hold ? takeNew(new tLibrary{{}, std::move(hold)}, status).release() : nullptr;
}

void tKernelClassLoader::unLoad(tLibrary* library, tStatus2& status)
{
    if (!status.isError()) delete library;
}

}

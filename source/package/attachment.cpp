// Attaches the package when the library is loaded, and detaches it when it goes. This file is linked last, so all
// classes have registered before, and are still there after.
#include "package/tPackageEntry.h"

namespace
{

struct tAttachment
{
    tAttachment() { entry.attachProcess(); }
    ~tAttachment() { entry.detachProcess(); }

    nKVMRX100::tPackageEntry entry{nKVMRX100::ssMain};
} attachment;

}

#include "kvmior/talsa/skmod/exportFrames.h"

#include <mutex>

using nKVDVC100::tDVHConfiguration;

namespace nKVMRX100
{
namespace
{

// The text comes from outside, so its pointers may be anything.
template <class View> View checkedView(const auto* text, tStatus2& status)
{
    if (!checkPointer(text, status)) return {};
    if (text->allocationFailed) report(status, statuses::outOfMemory);
    if (text->end != text->begin && (!text->begin || text->end < text->begin)) report(status, statuses::missingObject);
    return status.isError() ? View() : View(text->begin, static_cast<size_t>(text->end - text->begin));
}

// Closes the configuration at unload.
struct tLastingConfiguration
{
    ~tLastingConfiguration()
    {
        if (opened) withDroppedStatus([&](tStatus2& dropped) { opened->finalize(dropped); });
    }

    std::mutex lock;
    tDVHConfiguration* opened = nullptr;
};

constinit tLastingConfiguration lasting;

}

bool checkPointer(const void* pointer, tStatus2& status)
{
    if (!pointer) report(status, statuses::missingObject);
    return !status.isError();
}

tWideView viewOf(const tPlainWideText* text, tStatus2& status)
{
    return checkedView<tWideView>(text, status);
}

tNarrowView viewOf(const tPlainText* text, tStatus2& status)
{
    return checkedView<tNarrowView>(text, status);
}

tGUID guidOf(const tPlainGUID* plain, tStatus2& status)
{
    return checkPointer(plain, status) ? tGUID{std::to_array(plain->bytes)} : tGUID();
}

tDVHConfiguration* getDVHConfigInstance(tStatus2& status)
{
    const std::lock_guard guard(lasting.lock);
    if (lasting.opened) return lasting.opened;
    lasting.opened = tDVHConfiguration::initialize({}, 0, status);
    if (lasting.opened) lasting.opened->enableCFSChangeDetection(status);
    return lasting.opened;
}

}

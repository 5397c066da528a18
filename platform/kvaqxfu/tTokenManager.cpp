#include "kvaqxfu/tTokenManager.h"

#include "kvdiagu/tReport.h"

#include <map>
#include <mutex>

namespace nKVTAI100::tTokenManager
{
namespace
{

std::mutex lock;
std::map<uint32_t, tObject*> objects;
uint32_t lastToken = 0;

}

uint32_t addPointer(tObject& object, tStatus2& status)
{
    if (status.isError() || !admitAllocation(status)) return 0;
    const std::lock_guard guard(lock);
    while (++lastToken == 0 || !objects.emplace(lastToken, &object).second) continue;
    return lastToken;
}

tObject* findPointer(uint32_t token)
{
    const std::lock_guard guard(lock);
    const auto found = objects.find(token);
    return found == objects.end() ? nullptr : found->second;
}

void deleteToken(uint32_t token, tStatus2& status)
{
    const std::lock_guard guard(lock);
    if (!status.isError() && objects.erase(token) == 0) report(status, statuses::missingObject);
}

}

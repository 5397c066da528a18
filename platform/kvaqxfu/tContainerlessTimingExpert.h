// The base of a timing expert that has a single set of attributes, and refuses all that concerns containers of them.
#pragma once

#include "kvaqxfu/iTimingExpert.h"

namespace nKVEXL200
{

// Where users know the three refusals to come from. By default it is the place where this is made.
struct tContainerRefusals
{
    const char* path = __builtin_FILE();
    uint32_t lineOfQuery = __builtin_LINE();
    uint32_t lineOfCreate = lineOfQuery;
    uint32_t lineOfDestroy = lineOfQuery;
};

// A timing expert derives from this, and has only the operations without containers left to write.
class tContainerlessTimingExpert : public virtual iTimingExpert
{
public:
    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t, uint32_t, tStatus2& status) final
    {
        refuse(_refusals.lineOfQuery, status);
        return nullptr;
    }
    uint32_t createTimingAttributeContainer(uint32_t, tStatus2& status) final
    {
        refuse(_refusals.lineOfCreate, status);
        return 0;
    }
    void destroyTimingAttributeContainer(uint32_t, tStatus2& status) final { refuse(_refusals.lineOfDestroy, status); }

protected:
    // The component is that of the derived class.
    explicit tContainerlessTimingExpert(const tContainerRefusals& refusals, const char* component = KV_COMPONENT)
        : _refusals(refusals), _component(component)
    {}

private:
    void refuse(uint32_t line, tStatus2& status) const
    {
        report(status, statuses::notSupported, _refusals.path, line, _component);
    }

    const tContainerRefusals _refusals;
    const char* const _component;
};

}

// The outcome of an operation: a code (negative an error, positive a warning), where it arose, and what explains it.
// Every operation takes one last, and does nothing when it already holds an error.
#pragma once

#include <cstdint>
#include <memory>

namespace nKVOBX100
{
class iObjectReader;
class iObjectWriter;
}

// The rule of every carrier of a status: the first error wins, and before it the first warning.
constexpr bool statusReplaces(int32_t held, int32_t offered)
{
    return held == 0 ? offered != 0 : held > 0 && offered < 0;
}

namespace nKVDIAG100
{

class tStatus2Description;

class tStatus2
{
public:
    constexpr tStatus2() = default;
    tStatus2(const tStatus2& other) { merge(other); }
    tStatus2(tStatus2&&) noexcept = default;
    tStatus2& operator=(const tStatus2& other) { return *this = tStatus2(other); }
    tStatus2& operator=(tStatus2&&) noexcept = default;

    bool isError() const { return _code < 0; }
    int32_t code() const { return _code; }

    // Both follow statusReplaces and answer whether the code was taken. Texts and description are copied, since they
    // may belong to a library that is unloaded before the status is read; without memory for them the code stands
    // alone. See report() in tReport.h for the usual way to set a code.
    bool set(int32_t code, const char* component, const char* path, uint32_t line);
    bool merge(const tStatus2& other) { return statusReplaces(_code, other._code) && take(other); }
    void clear() { *this = tStatus2(); }

    // Empty, and line 0, for a code without a place.
    const char* component() const;
    const char* path() const;
    uint32_t line() const;

    // Null when there is none.
    const tStatus2Description* description() const;
    // Makes an empty one when there is none. Null for success, and without memory.
    tStatus2Description* editDescription();
    void setDescription(const tStatus2Description&);

    void writeExternal(nKVOBX100::iObjectWriter&, tStatus2& status) const;
    // Replaces all of this status. Takes any bytes without harm.
    void readExternal(nKVOBX100::iObjectReader&, tStatus2& status);

private:
    struct tDetails;
    struct tDetailsDeleter
    {
        void operator()(tDetails*) const;
    };

    bool take(const tStatus2& other);

    int32_t _code = 0;
    std::unique_ptr<tDetails, tDetailsDeleter> _details;
};

// For steps that must run under an error too, such as each step of a teardown. Merges what the step reports.
template <class Step> void withOwnStatus(tStatus2& status, Step&& step)
{
    tStatus2 own;
    step(own);
    status.merge(own);
}

// The same for a step whose failure nobody hears of.
template <class Step> auto withDroppedStatus(Step&& step)
{
    tStatus2 dropped;
    return step(dropped);
}

}

using nKVDIAG100::tStatus2;
using nKVDIAG100::withDroppedStatus;
using nKVDIAG100::withOwnStatus;

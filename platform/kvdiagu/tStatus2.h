// The outcome of an operation: a code (negative for an error, positive for a warning, 0 for success), where it arose,
// and what explains it.
//
// Every operation of the framework and of the library takes one as its last argument, and does nothing when it already
// holds an error. So a caller can write several steps one after the other and look at the status once, at the end.
#pragma once

#include <cstdint>
#include <memory>

namespace nKVOBX100
{
class iObjectReader;
class iObjectWriter;
}

// The rule of every carrier of a status: the first error wins, and a warning counts only until an error comes.
constexpr bool statusReplaces(int32_t held, int32_t offered)
{
    return held == 0 ? offered != 0 : held > 0 && offered < 0;
}

namespace nKVDIAG100
{

class tStatus2Description;

// The status itself. It is a plain value that may be copied, and outlives the library that has set it.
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

    // Takes a code, unless statusReplaces keeps the one that is held. Answers whether it was taken. The texts are
    // copied, because they may belong to a library that is unloaded before the status is read. Without memory for them
    // the code stands alone. Use report() of tReport.h, which fills in the place by itself.
    bool set(int32_t code, const char* component, const char* path, uint32_t line);
    // Takes the code of another status with its place and description, by the same rule.
    bool merge(const tStatus2& other) { return statusReplaces(_code, other._code) && take(other); }
    void clear() { *this = tStatus2(); }

    // The component, file and line that have set the code. The texts are empty, and the line is 0, for a code without a
    // place.
    const char* component() const;
    const char* path() const;
    uint32_t line() const;

    // The explanation of the code. Null when there is none.
    const tStatus2Description* description() const;
    // The explanation, for adding to it; an empty one is made when there is none. Null for success, and without memory.
    tStatus2Description* editDescription();
    void setDescription(const tStatus2Description&);

    // Puts the status on a stream, by which it reaches another host or process.
    void writeExternal(nKVOBX100::iObjectWriter&, tStatus2& status) const;
    // Replaces all of this status by what a stream holds. Any bytes are taken without harm.
    void readExternal(nKVOBX100::iObjectReader&, tStatus2& status);

private:
    // All but the code stands in a block of its own, so that a status without an error needs no memory.
    struct tDetails;
    struct tDetailsDeleter
    {
        void operator()(tDetails*) const;
    };

    bool take(const tStatus2& other);

    int32_t _code = 0;
    std::unique_ptr<tDetails, tDetailsDeleter> _details;
};

// Runs a step that has to run even if the status holds an error, such as each step of a teardown. What the step reports
// is merged into the status afterwards.
template <class Step> void withOwnStatus(tStatus2& status, Step&& step)
{
    tStatus2 own;
    step(own);
    status.merge(own);
}

// Runs a step like withOwnStatus, but drops what it reports. This is for places that have nobody to tell, such as
// destructors.
template <class Step> auto withDroppedStatus(Step&& step)
{
    tStatus2 dropped;
    return step(dropped);
}

}

using nKVDIAG100::tStatus2;
using nKVDIAG100::withDroppedStatus;
using nKVDIAG100::withOwnStatus;

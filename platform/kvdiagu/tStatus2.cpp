/*
 * Holds a code and, in a separate block, its place and explanation, and carries them between
 * statuses and streams. A code that set() takes brings a fresh block, so an earlier description
 * goes away with the old code. The const getters answer empty texts, 0 or null when the block is
 * absent. writeExternal() and readExternal() depend on the same order of fields, so they have to
 * change together.
 */
#include "kvdiagu/tStatus2.h"

#include "kvdiagu/reportedPath.h"
#include "kvdiagu/tStatus2Description.h"
#include "kvobxu/objectStreams.h"

namespace nKVDIAG100
{

struct tStatus2::tDetails : tPlatformAllocated
{
    uint32_t line = 0;
    tNarrowString component;
    tNarrowString path;
    tStatus2Description description;
};

void tStatus2::tDetailsDeleter::operator()(tDetails* details) const
{
    delete details;
}

bool tStatus2::set(int32_t code, const char* component, const char* path, uint32_t line)
{
    // With a warning held, an error is taken but another warning isn't; a held error refuses both.
    if (!statusReplaces(_code, code)) return false;
    _code = code;
    _details.reset(
        new tDetails{{}, line, component ? component : "", tNarrowString(withoutExtension(path ? path : "")), {}});
    return true;
}

// Copies all of another status. A description that got no memory is left out.
bool tStatus2::take(const tStatus2& other)
{
    _code = other._code;
    _details.reset(other._details ? new tDetails(*other._details) : nullptr);
    if (_details && _details->description.allocationFailed()) _details->description = {};
    return true;
}

const char* tStatus2::component() const
{
    return _details ? _details->component.c_str() : "";
}

const char* tStatus2::path() const
{
    return _details ? _details->path.c_str() : "";
}

uint32_t tStatus2::line() const
{
    return _details ? _details->line : 0;
}

const tStatus2Description* tStatus2::description() const
{
    return _details && !_details->description.entries().empty() ? &_details->description : nullptr;
}

tStatus2Description* tStatus2::editDescription()
{
    if (_code == 0) return nullptr;
    // The block can be missing although a code is held, when there was no memory for it in set()
    // or take(). The one made here names no place.
    if (!_details) _details.reset(new tDetails{{}, 0, {}, {}, {}});
    return _details ? &_details->description : nullptr;
}

void tStatus2::setDescription(const tStatus2Description& description)
{
    // Copying first leaves the present description alone when memory runs out, and works even if
    // the argument is that very description.
    tStatus2Description copy = description;
    if (copy.allocationFailed()) return;
    if (tStatus2Description* own = editDescription()) *own = std::move(copy);
}

void tStatus2::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    out.writeI32(_code, status);
    out.writeString(component(), status);
    out.writeString(path(), status);
    out.writeU32(line(), status);
    // This byte tells the reader whether a description follows.
    out.writeU8(description() ? 1 : 0, status);
    if (description()) description()->writeExternal(out, status);
}

// Reads everything before it replaces anything: the stream may be cut.
void tStatus2::readExternal(iObjectReader& in, tStatus2& status)
{
    if (status.isError()) return;
    const int32_t code = in.readI32(status);
    const tNarrowString component = in.readString(status);
    const tNarrowString path = in.readString(status);
    const uint32_t line = in.readU32(status);
    tStatus2Description description;
    if (in.readU8(status) != 0) description.readExternal(in, status);

    clear();
    set(code, component.c_str(), path.c_str(), line);
    // After clear(), set() doesn't take a code of 0, so there is no block then and the description
    // that was read is dropped.
    if (_details) _details->description = std::move(description);
}

}

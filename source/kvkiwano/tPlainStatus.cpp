#include "kvkiwano/tPlainStatus.h"

#include "kvdiagu/reportedPath.h"

#include <algorithm>
#include <cstring>

namespace
{

// Reads a text of a record that another program filled. Its terminator may be missing, so it ends with the field at the
// latest.
template <size_t size> std::string_view textOf(const char (&field)[size])
{
    return {field, strnlen(field, size - 1)};
}

template <size_t size> void fill(char (&field)[size], std::string_view text)
{
    std::fill(field + text.copy(field, size - 1), field + size, '\0');
}

// Stores a path; one that is too long gets ".." for its middle. Both of its ends tell something: the start which
// component it is, the end which file.
void storePath(tPlainStatus& record, std::string_view path)
{
    fill(record.path, path);
    if (path.size() < sizeof record.path) return;
    constexpr std::string_view gap = "..";
    constexpr size_t kept = (sizeof record.path - 1 - gap.size()) / 2;
    gap.copy(record.path + kept, gap.size());
    path.copy(record.path + kept + gap.size(), kept, path.size() - kept);
}

}

bool statusRecordSet(tPlainStatus& record, int32_t code, std::string_view component, std::string_view path,
                     uint32_t line)
{
    if (!statusReplaces(record.code, code)) return false;
    record.code = code;
    if (!record.isFull()) return true;
    fill(record.component, component);
    storePath(record, nKVDIAG100::withoutExtension(path));
    record.line = line;
    record.details[0] = 0;
    return true;
}

bool statusRecordMerge(tPlainStatus& destination, const tPlainStatus& source)
{
    if (!source.isFull()) return statusRecordSet(destination, source.code, "", "", 0);
    if (!statusRecordSet(destination, source.code, textOf(source.component), textOf(source.path), source.line))
        return false;
    if (!destination.isFull()) return true;
    for (size_t i = 0; i < std::size(source.details); ++i)
    {
        destination.details[i] = source.details[i];
        if (source.details[i] == 0) break;
    }
    return true;
}

bool statusRecordMerge(tPlainStatus& destination, const tStatus2& source)
{
    return statusRecordSet(destination, source.code(), source.component(), source.path(), source.line());
}

bool statusRecordMerge(tStatus2& destination, const tPlainStatus& source)
{
    // Another program's record may be short or lack its terminators. This copy of it is full and has them.
    tPlainStatus whole;
    statusRecordMerge(whole, source);
    return destination.set(whole.code, whole.component, whole.path, whole.line);
}

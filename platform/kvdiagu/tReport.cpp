/*
 * Sets a code in a status and adds explaining items to it, one call after another. report() gives
 * the chain the status only if the code was taken; otherwise the chain holds null and later calls
 * add nothing. The typed operations pass add() a function that makes their item, and add() runs it
 * only when there is a description to extend. A registered check then sees the status after each
 * item added.
 */
#include "kvdiagu/tReport.h"

#include "kvdiagu/reportCheck.h"
#include "kvdiagu/tStatus2Description.h"

#include <atomic>

namespace nKVDIAG100
{
namespace
{

constinit std::atomic<tReportCheck> reportCheck{nullptr};

template <class T, class Values> tVector<T> listOf(const Values& values)
{
    tVector<T> list;
    // Memory for the whole list is reserved before the first append; if that fails, the list is
    // returned empty.
    if (list.reserve(values.size()))
        for (const auto& value : values) list.append(static_cast<T>(value));
    return list;
}

// Makes an item of values when it is asked to, so that a report which is dropped makes none.
template <class T, class Values> auto intrinsic(Values values)
{
    return [values] { return tIntrinsicTypeReportable<T>{listOf<T>(values)}; };
}

}

void checkReports(tReportCheck check)
{
    reportCheck = check;
}

tReport report(tStatus2& status, int32_t code, const char* path, uint32_t line, const char* component)
{
    return tReport(status.set(code, component, path, line) ? &status : nullptr);
}

bool admitAllocation(tStatus2& status, const char* path, uint32_t line)
{
    // An error already held keeps countAllocation() from being called. The caller's path and line
    // are passed on, or the status would name this function as the place.
    if (!status.isError() && !countAllocation()) report(status, statuses::outOfMemory, path, line);
    return !status.isError();
}

template <class MakeItem> tReport& tReport::add(uint32_t kind, MakeItem makeItem)
{
    tStatus2Description* description = _status ? _status->editDescription() : nullptr;
    // The item reports into a status of its own, because the one being explained may already hold
    // an error, and operations do nothing on such a status.
    tStatus2 own;
    if (description) description->addReportItem(kind, makeItem(), own);
    // Later items without this one would explain something else.
    if (!description || own.isError()) _status = nullptr;
    // Loaded once, so that checkReports() on another thread can't turn it null between the test
    // and the call.
    if (const tReportCheck check = _status ? reportCheck.load() : nullptr) check(*_status);
    return *this;
}

tReport& tReport::header(uint32_t kind)
{
    return add(kind, [] { return tHeader{}; });
}

tReport& tReport::newline()
{
    return add(0, [] { return tNewline{}; });
}

tReport& tReport::attribute(uint32_t kind, uint32_t id)
{
    return add(kind, [=] { return tPropertyIDReportable{id}; });
}

tReport& tReport::item(uint32_t kind, const tGUID& guid)
{
    return add(kind, [&] { return tGUIDReportable{guid}; });
}

tReport& tReport::item(uint32_t kind, tWideView text)
{
    // add() runs the function before it returns, so the span over the parameter is still valid
    // then.
    return add(kind, intrinsic<tCaseInsensitiveWString>(std::span(&text, 1)));
}

tReport& tReport::items(uint32_t kind, std::span<const tCaseInsensitiveWString> texts)
{
    return add(kind, intrinsic<tCaseInsensitiveWString>(texts));
}

tReport& tReport::items(uint32_t kind, std::span<const char16_t* const> texts)
{
    return add(kind, intrinsic<tCaseInsensitiveWString>(texts));
}

tReport& tReport::items(uint32_t kind, std::span<const double> values)
{
    return add(kind, intrinsic<double>(values));
}

tReport& tReport::items(uint32_t kind, std::span<const int32_t> values)
{
    return add(kind, intrinsic<int32_t>(values));
}

tReport& tReport::items(uint32_t kind, std::span<const uint32_t> values)
{
    return add(kind, intrinsic<uint32_t>(values));
}

tReport& tReport::items(uint32_t kind, std::span<const uint64_t> values)
{
    return add(kind, intrinsic<uint64_t>(values));
}

tReport& tReport::enumValues(uint32_t kind, uint32_t id, std::span<const int32_t> values)
{
    return add(kind, [&] { return tEnumPropertyReportable{id, listOf<int32_t>(values)}; });
}

tReport& tReport::enumValuesOrNumbers(uint32_t kind, uint32_t id, std::span<const uint32_t> values)
{
    // The values {1, 4294967295} are added as plain numbers, because the second would be -1 as a
    // signed value, while {1, 2} stay an enumeration.
    if (std::any_of(values.begin(), values.end(), [](uint32_t value) { return value > INT32_MAX; }))
        return items(kind, values);
    return add(kind, [&] { return tEnumPropertyReportable{id, listOf<int32_t>(values)}; });
}

}

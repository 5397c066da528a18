// What explains a status: typed values in order, each under a kind (reportItem in numbers/others.h) from which the
// framework makes the text of the error. All of it is plain data, so it outlives the library that reported it.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <optional>
#include <variant>

namespace nKVDIAG100
{

// Ends a part of the text.
struct tNewline
{
    bool operator==(const tNewline&) const = default;
};

// Begins a part of the text with the heading that belongs to its kind.
struct tHeader
{
    bool operator==(const tHeader&) const = default;
};

// A device, which the text names.
struct tGUIDReportable
{
    tGUID guid;

    bool operator==(const tGUIDReportable&) const = default;
};

// An attribute, which the text names.
struct tPropertyIDReportable
{
    uint32_t id = 0;

    bool operator==(const tPropertyIDReportable&) const = default;
};

// One or several values of the enumeration of an attribute.
struct tEnumPropertyReportable
{
    uint32_t id = 0;
    tVector<int32_t> values;

    bool allocationFailed() const { return values.allocationFailed(); }
    bool operator==(const tEnumPropertyReportable&) const = default;
};

// Turns values into the words of a language.
class iReportableTranslator
{
public:
    using tValue = std::variant<tWideView, double, uint32_t, int32_t, uint64_t>;

    virtual ~iReportableTranslator() = default;
    virtual tWideView opening() const = 0;
    virtual tWideView separator() const = 0;
    virtual tWideView emptyList() const { return {}; }
    virtual tCaseInsensitiveWString translate(const tValue&, tStatus2&) const = 0;
};

// One or several texts or numbers.
template <class T> struct tIntrinsicTypeReportable
{
    tVector<T> values;

    bool allocationFailed() const { return values.allocationFailed(); }
    // Texts are equal only in the same case, since a user sees them.
    bool operator==(const tIntrinsicTypeReportable&) const;
    // Writes the values as one text, with the translator's words between them.
    void render(const iReportableTranslator&, tCaseInsensitiveWString& out, tStatus2&) const;
};

// Any item. The position of a type in this list stands for it on a stream, so new ones go to the end.
using tReportable = std::variant<tNewline, tHeader, tGUIDReportable, tPropertyIDReportable, tEnumPropertyReportable,
                                 tIntrinsicTypeReportable<tCaseInsensitiveWString>, tIntrinsicTypeReportable<double>,
                                 tIntrinsicTypeReportable<uint32_t>, tIntrinsicTypeReportable<int32_t>,
                                 tIntrinsicTypeReportable<uint64_t>>;

// The list of all items of a status. Code adds to it by report(), and the framework's own texts are made from it.
class tStatus2Description
{
public:
    struct tEntry
    {
        uint32_t kind = 0;
        tReportable item;

        bool allocationFailed() const;
        bool operator==(const tEntry&) const = default;
    };

    // Adds an item at the end. Without memory the description stays as it was.
    void addReportItem(uint32_t kind, tReportable item, tStatus2&);
    // Puts an item in the place of another. Without memory the description stays as it was.
    void replaceReportItemAtIndex(size_t index, uint32_t kind, tReportable item, tStatus2&);
    // The index of the next item of this kind. Newlines and headers are no items.
    std::optional<size_t> findMatchingUsageType(uint32_t kind, size_t from = 0) const;

    const tVector<tEntry>& entries() const { return _entries; }
    bool allocationFailed() const { return _entries.allocationFailed(); }

    void writeExternal(nKVOBX100::iObjectWriter&, tStatus2&) const;
    void readExternal(nKVOBX100::iObjectReader&, tStatus2&);

private:
    tVector<tEntry> _entries;
};

}

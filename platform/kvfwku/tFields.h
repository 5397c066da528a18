// A record names its fields once, in stream order, which is that of their declaration. Writing, reading and the search
// for failed allocations all walk that list:
//
//     void fields(tFields& f) { f(channels, lowByte(width), resource); }
//
// A field is a number, a bool (one byte, 0 or 1), a string, a GUID, an identifier, a struct with fields() of its own,
// or an std::array or tVector of these. A member that isn't named is copied with its record, but doesn't travel.
#pragma once

#include "kvfwku/identifiers.h"

#include <array>

namespace nKVRTL100
{

class tFields;

// A 32-bit member of which the stream carries one byte.
struct tLowByte
{
    uint32_t& member;
};
// Names such a member in a list of fields.
inline tLowByte lowByte(uint32_t& member)
{
    return {member};
}

// Refers to a field of any type, so that the code that streams it is compiled once and not for every record.
class tFieldRef
{
public:
    // The field isn't constant, because reading changes it. Nothing else does.
    template <class T> tFieldRef(const T& field) : _field(const_cast<T*>(&field)), _visit(visitAs<T>) {}

    void visit(tFields& fields) const { _visit(_field, fields); }

private:
    template <class T> static void visitAs(void* field, tFields&);

    void* _field;
    void (*_visit)(void*, tFields&);
};

// Where a lack of memory is reported to have arisen.
struct tRecordOrigin
{
    const char* component = KV_COMPONENT;
    const char* path = __builtin_FILE();

    void reportNoMemory(tStatus2& status) const { report(status, statuses::outOfMemory, path, 0, component); }
};

// True when a list or string, however deep inside, didn't get its memory.
bool anyFieldLacksMemory(tFieldRef);
// Writes a field and all that it holds. Whoever calls this has checked that no field lacks memory.
void writeFields(tFieldRef, iObjectWriter&, tStatus2&);
// Reads a field and all that it holds. A list takes its memory in one piece, and only as much as the rest of the stream
// can fill. Reading ends at a lack of memory. After any other error numbers read as 0, while structs and arrays that it
// hadn't reached stay as they are.
void readFields(tFieldRef, iObjectReader&, tRecordOrigin, tStatus2&);
// The identifiers in a field and all that it holds, but only those that have a name.
tVector<const tGeneralIdentifier*> identifiersIn(tFieldRef, tStatus2&);

// Writes a list or a nested record on its own, by the rules of a whole record.
template <class T> void writeRecord(const T& record, iObjectWriter& out, tStatus2& status)
{
    if (anyFieldLacksMemory(record)) report(status, statuses::outOfMemory);
    if (!status.isError()) writeFields(record, out, status);
}

// Reads what writeRecord has written.
template <class T> void readRecord(T& record, iObjectReader& in, tStatus2& status)
{
    if (anyFieldLacksMemory(record)) report(status, statuses::outOfMemory);
    if (!status.isError()) readFields(record, in, {}, status);
}

// One walk over the fields of a record. What is done to each field is up to the derived class.
class tFields
{
public:
    // What the fields() of a record calls.
    template <class... Fields> void operator()(Fields&&... fields) { (visit(fields), ...); }

    // A list of any type, as a walk sees it.
    class iList
    {
    public:
        virtual const void* address() const = 0;
        virtual size_t size() const = 0;
        // Spares a search the elements, of which a firmware image has thousands.
        virtual bool holdsOnlyNumbers() const = 0;
        virtual bool allocationFailed() const = 0;
        virtual void markAllocationFailed() = 0;
        // Replaces the elements by so many new ones.
        virtual void renew(size_t size) = 0;
        virtual void visitElements(tFields&) = 0;
        // Visits an element that isn't in the list, to learn how much one takes on a stream.
        virtual void visitNewElement(tFields&) const = 0;
    };

protected:
    ~tFields() = default;

    virtual void visit(bool&) = 0;
    virtual void visit(int8_t&) = 0;
    virtual void visit(uint8_t&) = 0;
    virtual void visit(int16_t&) = 0;
    virtual void visit(uint16_t&) = 0;
    virtual void visit(int32_t&) = 0;
    virtual void visit(uint32_t&) = 0;
    virtual void visit(int64_t&) = 0;
    virtual void visit(uint64_t&) = 0;
    virtual void visit(float&) = 0;
    virtual void visit(double&) = 0;
    virtual void visit(tLowByte&) = 0;
    virtual void visit(tNarrowString&) = 0;
    virtual void visit(tCaseInsensitiveWString&) = 0;
    virtual void visit(tGUID&) = 0;
    virtual void visit(tGeneralIdentifier&) = 0;
    virtual void visitList(iList&) = 0;
    // Whether the walk goes on into structs and arrays.
    virtual bool entersGroups() const = 0;

private:
    template <class T> class tList;

    template <class Struct> void visit(Struct& nested)
    {
        if (entersGroups()) nested.fields(*this);
    }
    template <class T, size_t size> void visit(std::array<T, size>& array)
    {
        if (!entersGroups()) return;
        for (T& element : array) visit(element);
    }
    template <class T> void visit(tVector<T>& vector)
    {
        tList<T> list(vector);
        visitList(list);
    }
};

template <class T> class tFields::tList final : public iList
{
public:
    explicit tList(tVector<T>& vector) : _vector(vector) {}

    const void* address() const override { return &_vector; }
    size_t size() const override { return _vector.size(); }
    bool holdsOnlyNumbers() const override { return std::is_arithmetic_v<T>; }
    bool allocationFailed() const override { return _vector.allocationFailed(); }
    void markAllocationFailed() override { _vector.markAllocationFailed(); }
    void renew(size_t size) override
    {
        _vector.clear();
        _vector.resize(size);
    }
    void visitElements(tFields& fields) override
    {
        for (T& element : _vector) fields(element);
    }
    void visitNewElement(tFields& fields) const override { fields(T()); }

private:
    tVector<T>& _vector;
};

template <class T> void tFieldRef::visitAs(void* field, tFields& fields)
{
    fields(*static_cast<T*>(field));
}

}

using nKVRTL100::lowByte;
using nKVRTL100::tFields;

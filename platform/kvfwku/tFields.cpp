#include "kvfwku/tFields.h"

namespace nKVRTL100
{
namespace
{

using iList = tFields::iList;

// Hands every field to the overloads of Job::take. So a walk has only to say what it does with a number, a text, a list
// and so on.
template <class Job> class tWalk : public tFields
{
protected:
    ~tWalk() = default;

private:
    Job& job() { return static_cast<Job&>(*this); }

    void visit(bool& field) override { job().take(field); }
    void visit(int8_t& field) override { job().take(field); }
    void visit(uint8_t& field) override { job().take(field); }
    void visit(int16_t& field) override { job().take(field); }
    void visit(uint16_t& field) override { job().take(field); }
    void visit(int32_t& field) override { job().take(field); }
    void visit(uint32_t& field) override { job().take(field); }
    void visit(int64_t& field) override { job().take(field); }
    void visit(uint64_t& field) override { job().take(field); }
    void visit(float& field) override { job().take(field); }
    void visit(double& field) override { job().take(field); }
    void visit(tLowByte& field) override { job().take(field); }
    void visit(tNarrowString& field) override { job().take(field); }
    void visit(tCaseInsensitiveWString& field) override { job().take(field); }
    void visit(tGUID& field) override { job().take(field); }
    void visit(tGeneralIdentifier& field) override { job().take(field); }
    void visitList(iList& list) override { job().take(list); }
    bool entersGroups() const override { return true; }
};

// Looks for a string or list that got no memory.
struct tMemoryCheck final : tWalk<tMemoryCheck>
{
    template <class T> void take(T& field) { failed |= lacksMemory(field); }
    void take(iList& list)
    {
        failed |= list.allocationFailed();
        if (!list.holdsOnlyNumbers()) list.visitElements(*this);
    }

    bool failed = false;
};

// Gathers the identifiers that have a name.
struct tIdentifierSearch final : tWalk<tIdentifierSearch>
{
    template <class T> void take(T&) {}
    void take(iList& list)
    {
        if (!list.holdsOnlyNumbers()) list.visitElements(*this);
    }
    void take(tGeneralIdentifier& identifier)
    {
        if (!identifier.getName().empty()) found.append(&identifier);
    }

    tVector<const tGeneralIdentifier*> found;
};

// Adds up what the fields take on a stream while their lists and strings are empty.
struct tSmallestSize final : tWalk<tSmallestSize>
{
    static constexpr size_t countBytes = sizeof(uint32_t);

    template <class T> void take(T&) { bytes += std::is_arithmetic_v<T> ? sizeof(T) : countBytes; }
    void take(tLowByte&) { bytes += 1; }
    void take(tGUID&) { bytes += sizeof(tGUID); }
    void take(tGeneralIdentifier&) { bytes += sizeof(tGUID) + countBytes + sizeof(uint32_t); }

    size_t bytes = 0;
};

// Writes each field to a stream.
class tWriting final : public tWalk<tWriting>
{
public:
    tWriting(iObjectWriter& out, tStatus2& status) : _out(out), _status(status) {}

    template <class T> void take(T& field) { writeValue(_out, field, _status); }
    void take(bool& field) { _out.writeU8(field, _status); }
    void take(tLowByte& field) { _out.writeU8(static_cast<uint8_t>(field.member), _status); }
    void take(iList& list)
    {
        writeCount(_out, list.size(), _status);
        list.visitElements(*this);
    }

private:
    iObjectWriter& _out;
    tStatus2& _status;
};

// Reads each field from a stream.
class tReading final : public tWalk<tReading>
{
public:
    tReading(iObjectReader& in, tStatus2& status, tRecordOrigin origin) : _in(in), _status(status), _origin(origin) {}

    template <class T> void take(T& field)
    {
        if (_status.code() != statuses::outOfMemory) read(field);
    }

private:
    bool entersGroups() const override { return !_status.isError(); }

    template <class T> void read(T& field) { readValue(_in, field, _status); }
    void read(bool& field) { field = _in.readU8(_status) != 0; }
    void read(tLowByte& field) { field.member = _in.readU8(_status); }
    // The count may be wrong. So the list gets only as many elements as the rest of the stream can fill.
    void read(iList& list)
    {
        tSmallestSize element;
        list.visitNewElement(element);
        const uint32_t count = _in.readU32(_status);
        const bool canBeComplete = count <= _in.remaining() / std::max(element.bytes, size_t{1});
        list.renew(canBeComplete ? count : 0);
        if (!canBeComplete) list.markAllocationFailed();
        if (list.allocationFailed()) _origin.reportNoMemory(_status);
        list.visitElements(*this);
    }

    iObjectReader& _in;
    tStatus2& _status;
    tRecordOrigin _origin;
};

}

bool anyFieldLacksMemory(tFieldRef field)
{
    tMemoryCheck check;
    field.visit(check);
    return check.failed;
}

void writeFields(tFieldRef field, iObjectWriter& out, tStatus2& status)
{
    tWriting writing(out, status);
    field.visit(writing);
}

void readFields(tFieldRef field, iObjectReader& in, tRecordOrigin origin, tStatus2& status)
{
    tReading reading(in, status, origin);
    field.visit(reading);
}

tVector<const tGeneralIdentifier*> identifiersIn(tFieldRef field, tStatus2& status)
{
    if (status.isError()) return {};
    tIdentifierSearch search;
    field.visit(search);
    if (!checkAllocation(search.found, status)) return {};
    return std::move(search.found);
}

}

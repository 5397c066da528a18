// Names of hardware resources, by which runtimes find out that two tasks want the same one. Settings records hold them,
// and the runtime takes what they name.
#pragma once

#include "kvobxu/iCloneableExternalizable.h"
#include "kvobxu/tClass.h"

namespace nKVRTL100
{

// An identifier of any class.
class iResourceIdentifier : public nKVOBX100::iCloneableExternalizable
{
public:
    static tClassKey<iResourceIdentifier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    virtual uint32_t getHashCode() const = 0;
    // Whether both mean the same resource. False for null, and for an identifier of another class.
    virtual bool equalTo(const iResourceIdentifier* other) const = 0;
};

// Equal values have equal hashes.
uint32_t hashOf(uint32_t);
uint32_t hashOf(const tGUID&);
uint32_t hashOf(const tNarrowString&);

// The base of an identifier that is one value. Self has the member `value`, a class key and a registration.
template <class Self> class tValueIdentifier : public iResourceIdentifier
{
public:
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iResourceIdentifier>(static_cast<Self*>(this), key);
    }
    tClass getClass(tStatus2& status) const override { return status.isError() ? tClass() : staticGetClass<Self>(); }

    uint32_t getHashCode() const override { return hashOf(self().value); }
    bool equalTo(const iResourceIdentifier* other) const override
    {
        const Self* sameClass = castTo<Self>(other);
        return sameClass && sameClass->value == self().value;
    }

    std::unique_ptr<iCloneable> clone(tStatus2& status) const override
    {
        auto copy = newInstanceOf<Self>(staticGetClass<Self>(), status);
        if (!copy) return nullptr;
        copy->value = self().value;
        return checkAllocation(copy->value, status) ? std::move(copy) : nullptr;
    }
    void writeExternal(iObjectWriter& out, tStatus2& status) const override
    {
        if (checkAllocation(self().value, status)) writeValue(out, self().value, status);
    }
    void readExternal(iObjectReader& in, tStatus2& status) override
    {
        if (!status.isError()) readValue(in, static_cast<Self*>(this)->value, status);
    }

private:
    const Self& self() const { return static_cast<const Self&>(*this); }
};

// An identifier that is a device as a whole.
struct tGUIDIdentifier : tValueIdentifier<tGUIDIdentifier>
{
    static tClassKey<tGUIDIdentifier> ___classID;
    tGUID value;
};

// An identifier that is a name.
struct tStringIdentifier : tValueIdentifier<tStringIdentifier>
{
    static tClassKey<tStringIdentifier> ___classID;
    tNarrowString value;
};

// An identifier that is a number.
struct tNumberIdentifier : tValueIdentifier<tNumberIdentifier>
{
    static tClassKey<tNumberIdentifier> ___classID;
    uint32_t value = 0xFFFFFFFF;
};

// One of a device's resources of one kind, such as its second timing engine or the FIFO of its third slot. Names of
// kinds stand in resourceNames, on the library's side.
class tGeneralIdentifier final : public iResourceIdentifier
{
public:
    // Asks for whichever is free.
    static constexpr int32_t anyIndex = -1;

    static tClassKey<tGeneralIdentifier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;
    tClass getClass(tStatus2&) const override;

    // These are defined out of line, because every record would carry a copy of them.
    tGeneralIdentifier();
    tGeneralIdentifier(const tGUID& device, tNarrowView name, int32_t index, tStatus2&);
    tGeneralIdentifier(const tGeneralIdentifier&);
    tGeneralIdentifier& operator=(const tGeneralIdentifier&);
    ~tGeneralIdentifier() override;

    // Takes the new value in place. Unlike an assignment, this reports a lack of memory.
    void assign(const tGUID& device, tNarrowView name, int32_t index, tStatus2&);

    const tGUID& getGUID() const { return _device.value; }
    tNarrowView getName() const { return _name.value; }
    int32_t getIndex() const { return static_cast<int32_t>(_index.value); }
    bool allocationFailed() const { return _name.value.allocationFailed(); }

    uint32_t getHashCode() const override;
    bool equalTo(const iResourceIdentifier* other) const override;
    bool operator==(const tGeneralIdentifier& other) const;

    std::unique_ptr<iCloneable> clone(tStatus2&) const override;
    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;

private:
    tGUIDIdentifier _device;
    tStringIdentifier _name;
    tNumberIdentifier _index;
};

}

using nKVRTL100::tGeneralIdentifier;

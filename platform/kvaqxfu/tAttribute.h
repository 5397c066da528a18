// One setting of a channel, a device or a task's timing, as its expert keeps it: what it is by default, what was asked
// for, and what the hardware will make of that.
#pragma once

#include "kvaqxfu/ranges.h"
#include "kvobxu/objectStreams.h"
#include "kvobxu/tObject.h"

namespace nKVEXL200
{

class iTaskFacade;
class tAttributeBase;
using iAttribute = tAttributeBase;

class iAttributeProvider
{
public:
    virtual ~iAttributeProvider() = default;
    // Null, without an error, for an attribute that isn't there.
    virtual iAttribute* getAttributePtr(uint32_t id, tStatus2&) = 0;
    virtual iAttribute* getAttributePtr(uint32_t id, const tCaseInsensitiveWString& /*channel*/, tStatus2& status)
    {
        return getAttributePtr(id, status);
    }
};

// Fetches the current value, from the device for instance, whenever it is read.
class iAttributeRetrievalStrategy
{
public:
    virtual ~iAttributeRetrievalStrategy() = default;
    virtual void retrieve(iAttribute&, tStatus2&) = 0;
};

// Takes a new value to the hardware. An attribute that has one can be set while its task runs.
class iAttributeCommittalStrategy
{
public:
    virtual ~iAttributeCommittalStrategy() = default;
    virtual void commit(iAttribute&, tStatus2&) = 0;
};

// Takes the place of the range.
template <class T> class iAttributeCoercionStrategy
{
public:
    virtual ~iAttributeCoercionStrategy() = default;
    virtual T coerce(const T& value, iAttribute&, tStatus2&) = 0;
};

// An error of the observer takes the change back.
class iAttributeObserver
{
public:
    virtual ~iAttributeObserver() = default;
    virtual void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2&) = 0;
};

class tAttributeBase : public tObject
{
public:
    static tClassKey<tAttributeBase> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    explicit tAttributeBase(uint32_t id) : _id(id) {}

    uint32_t getID() const { return _id; }
    bool isSetByUser() const { return state == attributeState::setByUser; }
    // Writes ID, kind of value, state and value, but only of an attribute that the user has set.
    virtual void exportUserDesiredValue(iObjectWriter&, tStatus2&) const = 0;
    void _invokeRetrievalStrategy(tStatus2&);

    uint32_t state = attributeState::untouched;
    bool verified = false; // an expert has accepted the value; every change clears it
    bool readOnly = false;
    // None of these is owned.
    iTaskFacade* owner = nullptr;
    iAttributeRetrievalStrategy* retrieval = nullptr;
    iAttributeCommittalStrategy* committal = nullptr;

private:
    uint32_t _id;
};

// Texts compare without case, doubles exactly. An operation that fails leaves the attribute as it was.
template <class T> class tAttribute : public tAttributeBase
{
public:
    static tClassKey<tAttribute> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    explicit tAttribute(uint32_t id) : tAttributeBase(id) {}

    // The current value, after the retrieval strategy has run.
    const T& getValue(tStatus2&);
    // Asks for a value in the name of the user or of an expert: coerces, stores and commits it. Without a committal
    // strategy a task that holds its hardware refuses. Answers whether anything was changed.
    bool set(uint32_t newState, const T&, tStatus2&);
    // The same, as if there were no committal strategy.
    bool _setValue(uint32_t newState, const T&, tStatus2&);
    // Writes the current value alone, past range and strategies.
    bool setValueIfChanged(const T&, tStatus2&);
    // Installs a default, past range, strategies and observer.
    void setAllValues(const T&, tStatus2&);
    void resetToDefault(tStatus2&);

    void exportUserDesiredValue(iObjectWriter&, tStatus2&) const override;
    bool allocationFailed() const;

    T defaultValue{};
    T userDesiredValue{};
    T currentValue{};
    const iRange<T>* range = nullptr;
    const void* flyweight = nullptr;
    iAttributeCoercionStrategy<T>* coercion = nullptr;

protected:
    virtual iAttributeObserver* _observer() const { return nullptr; }
    // Runs change(copy from before) and goes back to the copy when that ends in an error.
    template <class Change> void _changeOrRestore(tStatus2& status, Change change)
    {
        tAttribute before = *this;
        if (!checkAllocation(before, status)) return;
        change(before);
        if (status.isError()) *this = std::move(before);
    }

private:
    bool holds(uint32_t wantedState, const T& value) const { return state == wantedState && userDesiredValue == value; }
    void coerceAndStore(uint32_t newState, const T&, tStatus2&);
    void store(uint32_t newState, T desired, T current, tStatus2&);
};

// An attribute whose values are those of one enumeration. The empty tag only tells the enumerations apart in casts.
template <class Enumeration> class tAttributeEnum : public tAttribute<int32_t>
{
public:
    static inline tClassKey<tAttributeEnum> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tAttribute<int32_t>>(this, key); }

    using tAttribute<int32_t>::tAttribute;
};

template <class T> class tAttributeObservable : public tAttribute<T>
{
public:
    static tClassKey<tAttributeObservable> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    using tAttribute<T>::tAttribute;

    // Installs a default, and tells the observer.
    void setAllValuesObserved(const T&, tStatus2&);

    iAttributeObserver* observer = nullptr;

protected:
    iAttributeObserver* _observer() const override { return observer; }
};

// These are all the types of values. They are instantiated in the platform, so that each key has one address.
extern template class tAttribute<int32_t>;
extern template class tAttribute<uint32_t>;
extern template class tAttribute<uint64_t>;
extern template class tAttribute<double>;
extern template class tAttribute<tCaseInsensitiveWString>;
extern template class tAttribute<tSSTimeAbsolute>;
extern template class tAttribute<tVector<int32_t>>;
extern template class tAttribute<tVector<uint32_t>>;
extern template class tAttribute<tVector<double>>;
extern template class tAttribute<tVector<tCaseInsensitiveWString>>;
extern template class tAttributeObservable<int32_t>;

}

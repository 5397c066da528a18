// One setting of a channel, a device or a task's timing, as its expert keeps it: what it is by default, what was asked
// for, and what the hardware will make of that.
//
// The user's wish and the current value are kept apart, because experts coerce: who asks for 3000 Hz may get 3000.075
// Hz.
#pragma once

#include "kvaqxfu/ranges.h"
#include "kvobxu/objectStreams.h"
#include "kvobxu/tObject.h"

namespace nKVEXL200
{

class iTaskFacade;
class tAttributeBase;
using iAttribute = tAttributeBase;

// Anything that has attributes and finds them by ID. Installers write defaults and ranges through it.
class iAttributeProvider
{
public:
    virtual ~iAttributeProvider() = default;
    // Null, without an error, for an attribute that isn't there.
    virtual iAttribute* getAttributePtr(uint32_t id, tStatus2&) = 0;
    // Finds the attribute of one channel, for providers that keep attributes for several. Others ignore the name.
    virtual iAttribute* getAttributePtr(uint32_t id, const tCaseInsensitiveWString& /*channel*/, tStatus2& status)
    {
        return getAttributePtr(id, status);
    }
};

// Brings the current value of an attribute up to date whenever it is read, for instance by asking the device.
class iAttributeRetrievalStrategy
{
public:
    virtual ~iAttributeRetrievalStrategy() = default;
    virtual void retrieve(iAttribute&, tStatus2&) = 0;
};

// Takes a new value of an attribute to the hardware. An attribute that has one can be set while its task runs.
class iAttributeCommittalStrategy
{
public:
    virtual ~iAttributeCommittalStrategy() = default;
    virtual void commit(iAttribute&, tStatus2&) = 0;
};

// Decides what becomes of a value that is asked for. An attribute that has one doesn't look at its range.
template <class T> class iAttributeCoercionStrategy
{
public:
    virtual ~iAttributeCoercionStrategy() = default;
    virtual T coerce(const T& value, iAttribute&, tStatus2&) = 0;
};

// Hears of each change of an attribute. When it reports an error, the change is taken back.
class iAttributeObserver
{
public:
    virtual ~iAttributeObserver() = default;
    virtual void attributeChanged(const iAttribute& before, iAttribute& now, tStatus2&) = 0;
};

// What attributes of all types have in common. Most code meets an attribute as this, and casts it to its type.
class tAttributeBase : public tObject
{
public:
    static tClassKey<tAttributeBase> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    explicit tAttributeBase(uint32_t id) : _id(id) {}

    uint32_t getID() const { return _id; }
    bool isSetByUser() const { return state == attributeState::setByUser; }
    // Writes ID, kind of value, state and value to a stream, but only when the user has set the attribute.
    virtual void exportUserDesiredValue(iObjectWriter&, tStatus2&) const = 0;
    // Brings the current value up to date, if the attribute has a strategy for that.
    void _invokeRetrievalStrategy(tStatus2&);

    // Who has given the value, one of attributeState.
    uint32_t state = attributeState::untouched;
    // Whether an expert has accepted the value. Every change clears this.
    bool verified = false;
    // Whether setting the attribute is refused.
    bool readOnly = false;
    // The task of the attribute's expert. While it holds its hardware, only attributes with a committal strategy can be
    // set. The task outlives the attribute.
    iTaskFacade* owner = nullptr;
    // Runs whenever the value is read. The attribute doesn't own it. Null when the value is always up to date.
    iAttributeRetrievalStrategy* retrieval = nullptr;
    // Runs whenever the value was set. The attribute doesn't own it. Null when the value reaches the hardware only in a
    // record.
    iAttributeCommittalStrategy* committal = nullptr;

private:
    uint32_t _id;
};

// An attribute with a value of one type. Texts compare without case, doubles exactly. An operation that fails leaves
// the attribute as it was.
template <class T> class tAttribute : public tAttributeBase
{
public:
    static tClassKey<tAttribute> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    explicit tAttribute(uint32_t id) : tAttributeBase(id) {}

    // The current value, after the retrieval strategy has run.
    const T& getValue(tStatus2&);
    // Asks for a value in the name of the user or of an expert, as the state tells: coerces, stores and commits it.
    // Without a committal strategy this is refused while the task holds its hardware. Answers whether anything was
    // changed.
    bool set(uint32_t newState, const T&, tStatus2&);
    // Sets like set(), but as if there were no committal strategy.
    bool _setValue(uint32_t newState, const T&, tStatus2&);
    // Writes the current value alone, past range and strategies. Experts publish by it what they have made of a wish.
    bool setValueIfChanged(const T&, tStatus2&);
    // Installs a default, past range, strategies and observer. The capability sheets of products do that.
    void setAllValues(const T&, tStatus2&);
    // Forgets what was asked for, and goes back to the default. Observer and committal strategy hear of it.
    void resetToDefault(tStatus2&);

    void exportUserDesiredValue(iObjectWriter&, tStatus2&) const override;
    bool allocationFailed() const;

    // What the product's sheet has installed.
    T defaultValue{};
    // What was asked for last, before it was coerced.
    T userDesiredValue{};
    // What the hardware gets. getValue() also asks the retrieval strategy, if there is one.
    T currentValue{};
    // Knows how to check a value against the flyweight. Null when every value is allowed.
    const iRange<T>* range = nullptr;
    // The constant numbers of the range, which belong to the library.
    const void* flyweight = nullptr;
    // Takes the place of the range when it isn't null. The attribute doesn't own it.
    iAttributeCoercionStrategy<T>* coercion = nullptr;

protected:
    // Null in an attribute that can't be observed.
    virtual iAttributeObserver* _observer() const { return nullptr; }
    // Runs change(copy from before), and goes back to the copy when that ends in an error.
    template <class Change> void _changeOrRestore(tStatus2& status, Change change)
    {
        tAttribute before = *this;
        if (!checkAllocation(before, status)) return;
        change(before);
        if (status.isError()) *this = std::move(before);
    }

private:
    // Whether the same was asked for already, by the same side.
    bool holds(uint32_t wantedState, const T& value) const { return state == wantedState && userDesiredValue == value; }
    // Stores a value and what its range makes of it, and tells the observer.
    void coerceAndStore(uint32_t newState, const T&, tStatus2&);
    // Writes state and values once everything is allowed. Nothing changes when memory runs out.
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

// An attribute whose changes concern another part of its expert, which observes it.
template <class T> class tAttributeObservable : public tAttribute<T>
{
public:
    static tClassKey<tAttributeObservable> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    using tAttribute<T>::tAttribute;

    // Installs a default like setAllValues(), and tells the observer.
    void setAllValuesObserved(const T&, tStatus2&);

    // The attribute doesn't own it. Null for nobody.
    iAttributeObserver* observer = nullptr;

protected:
    iAttributeObserver* _observer() const override { return observer; }
};

// These are all the types of values. They are instantiated in the platform, so that each class key has one address.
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

/*
 * Carries a wish for a setting through coercion, storage, observer and hardware, and takes it back
 * when a step fails. set() goes straight to _setValue when there is no committal strategy;
 * otherwise it stores and commits under one saved copy of the attribute. Both ways meet in
 * coerceAndStore, which works out the current value, and in store, which writes wish, current
 * value and state together. setValueIfChanged and setAllValues go past coercion and observer.
 */
#include "kvaqxfu/tAttribute.h"

#include "kvaqxfu/iTaskFacade.h"

namespace nKVEXL200
{
namespace
{

// Users know a lack of memory in an attribute by this place, so it doesn't move with the code.
constexpr char sourceFile[] = "tAttribute";

// The line tells which kind of value got no memory.
template <class T> constexpr uint32_t noMemoryLine = 471;
template <> constexpr uint32_t noMemoryLine<tCaseInsensitiveWString> = 445;
template <> constexpr uint32_t noMemoryLine<tVector<double>> = 503;
template <> constexpr uint32_t noMemoryLine<tVector<tCaseInsensitiveWString>> = 515;

// A list can have its memory while one of its texts lacks it, so the texts are checked one by one,
// under a line number of their own.
template <class T> bool checkValue(const T& value, tStatus2& status)
{
    if constexpr (std::is_same_v<T, tVector<tCaseInsensitiveWString>>)
        for (const tCaseInsensitiveWString& text : value) checkAllocation(text, status, sourceFile, 513);
    return checkAllocation(value, status, sourceFile, noMemoryLine<T>);
}

// The kind of value in an export. Lists have the kind of their elements, with another bit set.
template <class T> constexpr uint16_t valueKind = 0;
template <> constexpr uint16_t valueKind<int32_t> = 1;
template <> constexpr uint16_t valueKind<uint32_t> = 2;
template <> constexpr uint16_t valueKind<uint64_t> = 3;
template <> constexpr uint16_t valueKind<double> = 4;
template <> constexpr uint16_t valueKind<tCaseInsensitiveWString> = 5;
template <> constexpr uint16_t valueKind<tSSTimeAbsolute> = 6;
// A list of doubles, for instance, gets 0x104.
template <class T> constexpr uint16_t valueKind<tVector<T>> = 0x100 | valueKind<T>;

}

PLATFORM_CLASS_KEY(tAttributeBase);
template <class T> tClassKey<tAttribute<T>> tAttribute<T>::___classID;
template <class T> tClassKey<tAttributeObservable<T>> tAttributeObservable<T>::___classID;

void tAttributeBase::_invokeRetrievalStrategy(tStatus2& status)
{
    if (retrieval && !status.isError()) retrieval->retrieve(*this, status);
}

template <class T> void* tAttribute<T>::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tAttributeBase>(this, key);
}

// The reference is to the stored value itself, so a later change shows through it. After an error
// it still gives the value last stored.
template <class T> const T& tAttribute<T>::getValue(tStatus2& status)
{
    _invokeRetrievalStrategy(status);
    return currentValue;
}

// A committal strategy gets the value even if it was set before.
template <class T> bool tAttribute<T>::set(uint32_t newState, const T& value, tStatus2& status)
{
    if (!committal) return _setValue(newState, value, status);
    // Worked out first, because storing overwrites what it compares. The wish counts, not the
    // coerced value: if 12 was coerced to 20, the same side asking for 12 again changes nothing,
    // but asking for 20 does.
    const bool differs = !holds(newState, value);
    // The commit runs inside, so a value that the hardware refuses is taken back along with its
    // state.
    _changeOrRestore(status, [&](const tAttribute&) {
        if (differs) coerceAndStore(newState, value, status);
        if (!status.isError()) committal->commit(*this, status);
    });
    return differs && !status.isError();
}

template <class T> bool tAttribute<T>::_setValue(uint32_t newState, const T& value, tStatus2& status)
{
    // A wish that is already held returns here, before the read-only check, so repeating it is no
    // error even while the task holds its hardware.
    if (!checkValue(value, status) || holds(newState, value)) return false;
    if (readOnly || (owner && owner->isRuntimeAvailable(status)))
        report(status, statuses::attributeReadOnly).attribute(reportItem::attributeID, getID());
    coerceAndStore(newState, value, status);
    return !status.isError();
}

// A coercion strategy goes before a range, and without either every value is taken as it is.
template <class T> void tAttribute<T>::coerceAndStore(uint32_t newState, const T& value, tStatus2& status)
{
    if (!checkValue(value, status)) return;
    T coerced = coercion ? coercion->coerce(value, *this, status)
                : range  ? range->coerce(value, getID(), flyweight, status)
                         : value;
    if (!_observer()) return store(newState, value, std::move(coerced), status);
    // Within set() this is a second, inner copy: it undoes the change when the observer refuses,
    // and the error then keeps the commit from running. The callback must run only once, since it
    // moves the coerced value away.
    _changeOrRestore(status, [&](const tAttribute& before) {
        store(newState, value, std::move(coerced), status);
        if (!status.isError()) _observer()->attributeChanged(before, *this, status);
    });
}

// Takes copies, so that nothing is changed until all memory is there.
template <class T> void tAttribute<T>::store(uint32_t newState, T desired, T current, tStatus2& status)
{
    if (!checkValue(desired, status) || !checkValue(current, status)) return;
    userDesiredValue = std::move(desired);
    currentValue = std::move(current);
    state = newState;
    verified = false;
}

// Compares with the current value, not with the wish. Wish, state and verified stay as they are,
// so publishing a result doesn't withdraw an expert's acceptance.
template <class T> bool tAttribute<T>::setValueIfChanged(const T& value, tStatus2& status)
{
    if (!checkValue(value, status) || currentValue == value) return false;
    T copy = value;
    if (!checkValue(copy, status)) return false;
    currentValue = std::move(copy);
    return true;
}

template <class T> void tAttribute<T>::setAllValues(const T& value, tStatus2& status)
{
    if (status.isError()) return;
    T copy = value;
    if (checkValue(copy, status)) store(attributeState::installedDefault, value, value, status);
    // Written last, from a copy checked before store ran, so a lack of memory leaves the old
    // default in place with the other values.
    if (!status.isError()) defaultValue = std::move(copy);
}

template <class T> void tAttribute<T>::resetToDefault(tStatus2& status)
{
    // The default is stored without coercion. The observer comes before the commit, and an error
    // from either brings back the user's wish and state.
    _changeOrRestore(status, [&](const tAttribute& before) {
        store(attributeState::installedDefault, defaultValue, defaultValue, status);
        if (_observer() && !status.isError()) _observer()->attributeChanged(before, *this, status);
        if (committal && !status.isError()) committal->commit(*this, status);
    });
}

template <class T> void tAttribute<T>::exportUserDesiredValue(iObjectWriter& out, tStatus2& status) const
{
    if (!isSetByUser()) return;
    out.writeU32(getID(), status);
    out.writeU16(valueKind<T>, status);
    out.writeU32(state, status);
    // The wish goes out as it was asked for, not as it was coerced: 12, even if the current value
    // is 20.
    writeValue(out, userDesiredValue, status);
}

template <class T> bool tAttribute<T>::allocationFailed() const
{
    return lacksMemory(defaultValue) || lacksMemory(userDesiredValue) || lacksMemory(currentValue);
}

template <class T> void* tAttributeObservable<T>::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tAttribute<T>>(this, key);
}

template <class T> void tAttributeObservable<T>::setAllValuesObserved(const T& value, tStatus2& status)
{
    // Remembered because the observer may be replaced during the change. The copy that
    // _changeOrRestore makes is a plain tAttribute without this field, so after an error it has to
    // be put back by hand.
    iAttributeObserver* const told = observer;
    this->_changeOrRestore(status, [&](const tAttribute<T>& before) {
        this->setAllValues(value, status);
        if (told && !status.isError()) told->attributeChanged(before, *this, status);
    });
    if (status.isError()) observer = told;
}

// The header declares these instantiations extern, so a new type needs a line in both places, and
// a valueKind of its own, or it is exported as kind 0.
template class tAttribute<int32_t>;
template class tAttribute<uint32_t>;
template class tAttribute<uint64_t>;
template class tAttribute<double>;
template class tAttribute<tCaseInsensitiveWString>;
template class tAttribute<tSSTimeAbsolute>;
template class tAttribute<tVector<int32_t>>;
template class tAttribute<tVector<uint32_t>>;
template class tAttribute<tVector<double>>;
template class tAttribute<tVector<tCaseInsensitiveWString>>;
template class tAttributeObservable<int32_t>;

}

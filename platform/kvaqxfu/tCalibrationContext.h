// The parameters of one step of a calibration, or the address of one constant: values under attribute IDs.
#pragma once

#include "kvaqxfu/tValue.h"

namespace nKVCLB110
{

// A map from attribute IDs to values of any type.
class tCalibrationContext
{
public:
    tCalibrationContext() = default;
    tCalibrationContext(tCalibrationContext&&) = default;
    tCalibrationContext& operator=(tCalibrationContext&&) = default;

    // Copies a context. This is the only way to do that, because a copy can lack memory.
    void assign(const tCalibrationContext& source, tStatus2&);

    // Stores a copy of the value, under an error too. A context that has lost a value for lack of memory keeps
    // reporting that.
    void setValuePtr(uint32_t key, const nKVVLU100::iValue&, tStatus2&);

    // Stores a value, but not under an error.
    template <class T> void setValue(uint32_t key, T value, tStatus2& status)
    {
        if (!status.isError()) setValuePtr(key, nKVVLU100::tValue<T>(std::move(value)), status);
    }

    bool contains(uint32_t key) const { return std::ranges::count(_entries, key, &tEntry::key) != 0; }

    // Reads a value, and converts it like iValue. An absent key is an internal fault. Under an error int32_t gives -1,
    // the others 0 or empty.
    template <class T> T getValue(uint32_t key, tStatus2& status) const
    {
        const nKVVLU100::iValue* stored = find(key, status);
        T value = stored ? stored->convertTo<T>(status) : T();
        if constexpr (std::is_same_v<T, int32_t>) return status.isError() ? -1 : value;
        return value;
    }

private:
    struct tEntry
    {
        uint32_t key;
        nKVVLU100::iValue value;

        bool allocationFailed() const { return value.allocationFailed(); }
    };

    const nKVVLU100::iValue* find(uint32_t key, tStatus2&) const;

    tVector<tEntry> _entries;
};

}

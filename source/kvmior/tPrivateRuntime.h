// A runtime that the library drives itself, for work on a device that isn't part of a task. It comes with its change
// list, and with the manager through which routes enter that list. It has to outlive the routes and the settings
// managers that use it.
#pragma once

#include "kvmior/tPrimitiveSettingsManager.h"

#include <optional>

namespace nKVMRX100
{

// The usual order is: add the records, bringUp, send control operations, takeDown.
class tPrivateRuntime
{
public:
    // Makes a runtime on this computer.
    explicit tPrivateRuntime(tStatus2& status) : tPrivateRuntime({}, status) {}
    // Makes a runtime on a host. An empty name stands for this computer.
    tPrivateRuntime(tNarrowView host, tStatus2&);

    // False, with missingObject, when the construction has failed. The next three operations must not be called then.
    bool check(tStatus2&) const;
    nKVRTL110::iRuntime& runtime() { return *_runtime; }
    nKVRTL100::tChangeList& changes() { return _changes; }
    tPrimitiveSettingsManager& manager() { return *_manager; }

    // An ID for a record that others have to name before it is added.
    uint32_t newID(tStatus2&);
    // Adds a copy of a record that stays until the runtime ends, and so needs no settings manager. The answer is its
    // ID: the record's own, or a new one if it has none.
    uint32_t add(nKVRTL100::iPrimitiveSettings&, std::string_view supervisor, const nKVRTL100::tEnvironmentID&,
                 tStatus2&);
    // Adds a record for a supervisor on the driver's side.
    uint32_t add(nKVRTL100::iPrimitiveSettings&, std::string_view supervisor, tStatus2&);

    // The change list is empty afterwards, whether or not the runtime took it.
    void applyChanges(tStatus2&);
    // Applies the changes, commits and starts. These steps only prepare the primitives: they do their work when they
    // are sent control codes. A failure leaves the runtime uncommitted.
    void bringUp(tStatus2&);
    // Does what bringUp does, and then the runtime's last step up, postStart.
    void run(tStatus2&);
    // Sends one operation after the other, and ends at the first failure.
    void send(std::initializer_list<nKVRTL100::tControlOperation>, tStatus2&);
    // Sends an operation whose arguments are 32-bit words, and which answers nothing.
    void send(const nKVRTL100::tControlOperation&, std::span<const uint32_t> words, tStatus2&);
    // When the status holds an error, this takes back all control codes that stand, such as a commit without its
    // uncommit.
    void recoverIfFailed(const tStatus2&);
    // Stops and uncommits, also under an error.
    void takeDown(tStatus2&);

private:
    std::unique_ptr<nKVRTL110::iRuntime> _runtime;
    nKVRTL100::tChangeList _changes;
    std::optional<tPrimitiveSettingsManager> _manager;
};

}

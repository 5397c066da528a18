// A runtime that the library drives itself, with its change list and the manager through which routes
// enter that list. It has to outlive the routes and the settings managers that use it.
#pragma once

#include "kvmior/tPrimitiveSettingsManager.h"

#include <optional>

namespace nKVMRX100
{

class tPrivateRuntime
{
public:
    explicit tPrivateRuntime(tStatus2& status) : tPrivateRuntime({}, status) {}
    // The empty host is this computer.
    tPrivateRuntime(tNarrowView host, tStatus2&);

    // False, with missingObject, when the construction failed. The three that follow need it to be true.
    bool check(tStatus2&) const;
    nKVRTL110::iRuntime& runtime() { return *_runtime; }
    nKVRTL100::tChangeList& changes() { return _changes; }
    tPrimitiveSettingsManager& manager() { return *_manager; }

    // For records that stay until the runtime ends, and so need no settings manager. A record gets an ID unless it has
    // one, which is the answer, and is copied. Without an environment it goes to the driver's side.
    uint32_t newID(tStatus2&);
    uint32_t add(nKVRTL100::iPrimitiveSettings&, std::string_view supervisor, const nKVRTL100::tEnvironmentID&,
                 tStatus2&);
    uint32_t add(nKVRTL100::iPrimitiveSettings&, std::string_view supervisor, tStatus2&);

    // Empties the change list, whether or not the runtime took it.
    void applyChanges(tStatus2&);
    // Applies the changes, commits and starts. A failure leaves the runtime uncommitted.
    void bringUp(tStatus2&);
    // The same, and the runtime's last step up, postStart.
    void run(tStatus2&);
    // Ends at the first failure.
    void send(std::initializer_list<nKVRTL100::tControlOperation>, tStatus2&);
    // An operation whose arguments are 32-bit words, and which answers nothing.
    void send(const nKVRTL100::tControlOperation&, std::span<const uint32_t> words, tStatus2&);
    // When the status holds an error, undoes the control codes that stand.
    void recoverIfFailed(const tStatus2&);
    // Stops and uncommits, also under an error.
    void takeDown(tStatus2&);

private:
    std::unique_ptr<nKVRTL110::iRuntime> _runtime;
    nKVRTL100::tChangeList _changes;
    std::optional<tPrimitiveSettingsManager> _manager;
};

}

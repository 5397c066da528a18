// A runtime on this computer that the library drives itself, with its change list and the manager through which routes
// enter that list. It has to outlive the routes and the settings managers that use it.
#pragma once

#include "kvmior/tPrimitiveSettingsManager.h"

#include <optional>

namespace nKVMRX100
{

class tPrivateRuntime
{
public:
    explicit tPrivateRuntime(tStatus2&);

    // False, with missingObject, when the construction failed. The three that follow need it to be true.
    bool check(tStatus2&) const;
    nKVRTL110::iRuntime& runtime() { return *_runtime; }
    nKVRTL100::tChangeList& changes() { return _changes; }
    tPrimitiveSettingsManager& manager() { return *_manager; }

    // Empties the change list, whether or not the runtime took it.
    void applyChanges(tStatus2&);
    // Applies the changes, commits and starts. A failure leaves the runtime uncommitted.
    void bringUp(tStatus2&);
    // Stops and uncommits, also under an error.
    void takeDown(tStatus2&);

private:
    std::unique_ptr<nKVRTL110::iRuntime> _runtime;
    nKVRTL100::tChangeList _changes;
    std::optional<tPrimitiveSettingsManager> _manager;
};

}

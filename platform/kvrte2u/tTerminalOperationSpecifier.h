// Does something to terminals without connecting them to anything. Like a route it compiles into a primitive, whose
// commit operation does it and whose uncommit operation takes it back.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVRTE230
{

// The operation. It is set up and compiled like a route.
class tTerminalOperationSpecifier
{
public:
    // For the export of a signal to the terminal that it comes from: the terminal has it already.
    static constexpr uint32_t keepAsItIs = 0;

    tTerminalOperationSpecifier() = default;
    tTerminalOperationSpecifier(const tTerminalOperationSpecifier&) = delete;
    tTerminalOperationSpecifier& operator=(const tTerminalOperationSpecifier&) = delete;
    // Gives its ID back, so the manager has to be there still.
    ~tTerminalOperationSpecifier();

    // Takes a primitive ID. This is allowed only once.
    void initialize(nKVRTE220::iPrimitiveSettingsManager&, tStatus2&);
    void setDefaultDevice(const tGUID&, tStatus2&);
    // One of the constants above.
    void setWhatToDo(uint32_t, tStatus2&);
    void setTerminals(std::span<const tCaseInsensitiveWString>, tStatus2&);

    // Hands the record to the manager, or updates it there. Without terminals this releases.
    void compile(tStatus2&);
    // Withdraws the record.
    void release(tStatus2&);

    // True while the manager has the record.
    bool expectsCommitControlOperation(tStatus2& status) const { return !status.isError() && _added; }
    bool expectsUncommitControlOperation(tStatus2& status) const { return expectsCommitControlOperation(status); }
    nKVRTL100::tControlOperation getCommitControlOperation(tStatus2&) const;
    nKVRTL100::tControlOperation getUncommitControlOperation(tStatus2&) const;

private:
    nKVRTE220::iPrimitiveSettingsManager* _manager = nullptr;
    uint32_t _id = nKVRTL100::noRuntimePrimitiveID;
    tGUID _defaultDevice;
    uint32_t _whatToDo = keepAsItIs;
    tVector<tCaseInsensitiveWString> _terminals;
    bool _added = false;
};

}

// Adds to an error which device or channel it concerns. Code deep inside an expert doesn't know that, so the operations
// that do know put a guard at their top, and the guard appends the name on the way out.
//
// The innermost guard wins: an error that names a channel or a device already gets no second name.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"

namespace nKVMEX100
{

// Appends a device, if the status holds an error that names no device or channel yet.
void appendNameReportItem(const tGUID& device, tStatus2&);
// Appends a channel, if the status holds an error that names no device or channel yet.
void appendNameReportItem(const tCaseInsensitiveWString& channel, tStatus2&);

// Appends a name at the end of its scope. Make it first in a function, so that it is destroyed last and sees the errors
// of all others. It refers to the name and reads it only at the end, so an `initialize` may still store the name after
// making the guard.
template <class Name> class tNameStatusAppender
{
public:
    tNameStatusAppender(const Name& name, tStatus2& status) : _name(name), _status(status) {}
    // A temporary name would be gone when the guard reads it.
    tNameStatusAppender(const Name&&, tStatus2&) = delete;
    tNameStatusAppender(const tNameStatusAppender&) = delete;
    tNameStatusAppender& operator=(const tNameStatusAppender&) = delete;
    ~tNameStatusAppender() { appendNameReportItem(_name, _status); }

private:
    const Name& _name;
    tStatus2& _status;
};

using tDeviceIdentifierStatusAppender = tNameStatusAppender<tGUID>;
using tChannelNameStatusAppender = tNameStatusAppender<tCaseInsensitiveWString>;

}

// An error deep inside an expert doesn't know which device or channel it concerns. These guards add that on the way
// out. The innermost wins: a description that names a channel or a device gets no second name.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"

namespace nKVMEX100
{

// Both act only on an error.
void appendNameReportItem(const tGUID& device, tStatus2&);
void appendNameReportItem(const tCaseInsensitiveWString& channel, tStatus2&);

// Make it first, so that it ends last. The name is read at the end, so an initialize may still be about to store it.
template <class Name> class tNameStatusAppender
{
public:
    tNameStatusAppender(const Name& name, tStatus2& status) : _name(name), _status(status) {}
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

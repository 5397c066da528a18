// Input on demand: there is no buffer, and each read has the subsystem itself take one scan.
#pragma once

#include "kvmiox/talsa/iDataTransferSubExpert.h"

namespace nKVMEX100
{

struct tInputSubsystem;

class tKMODChassisInputPolledDataTransferSubExpert final : public tNonDMADataTransferSubExpert
{
public:
    explicit tKMODChassisInputPolledDataTransferSubExpert(tInputSubsystem& subsystem) : _subsystem(subsystem) {}

    void compile(tStatus2&) override;

private:
    tInputSubsystem& _subsystem;
};

}

// What a digital device expert is made of. Its channels and builders refer to this, and end before it.
#pragma once

#include "kvdgxu/iDigControlProviderExpert.h"
#include "kvdgxu/tLineTree.h"
#include "kvdgxu/tTristateCommittal.h"

namespace nKVDGX100
{

class tDigChannelExpert;
struct tDigDeviceParts;

// The direction of a channel.
enum class tDigChannelType
{
    input,
    output
};

// The channels of a task on one device, which all go the same way.
class tChannelGroup : public tPlatformAllocated
{
public:
    tChannelGroup();
    virtual ~tChannelGroup();

    virtual void initialize(const tDigDeviceParts&, tStatus2&);
    // Compiles each channel, and lays the ports out in a raw scan.
    virtual void compile(tStatus2&);
    // Marks the attributes of all channels as accepted.
    void setCoercedAndMarkVerified(tStatus2&);

    // The channels in the order in which they were made.
    std::span<const std::unique_ptr<tDigChannelExpert>> channels() const { return _channels; }
    void add(std::unique_ptr<tDigChannelExpert>, tStatus2&);
    void remove(tWideView name);

    // The direction of the first channel.
    tDigChannelType getDirection() const;
    bool isOutput() const { return getDirection() == tDigChannelType::output; }

    // Tells the channels the stream that their samples come from. This is the last step of a compile: they take their
    // places in the stream as they stand then.
    void setInputStreamID(uint32_t, tStatus2&);
    // Tells the channels the stream that their samples go to. This is the last step of a compile.
    void setOutputStreamID(uint32_t, tStatus2&);

protected:
    const tDigDeviceParts* _parts = nullptr;

private:
    tVector<std::unique_ptr<tDigChannelExpert>> _channels;
};

// The parts. None is null once the device expert is initialized.
struct tDigDeviceParts
{
    nKVEXL200::iTaskFacade* task = nullptr;
    std::unique_ptr<tDigDeviceCapabilities> capabilities;
    std::unique_ptr<tLineTree> lineTree;
    std::unique_ptr<tTristateHelper> tristateHelper;
    std::unique_ptr<iDigControlProviderExpert> collector;
    std::unique_ptr<tChannelGroup> channelGroup;
};

}

// Lets a thread play another host. All hosts share this process; while one of these lives, the empty name, the loopback
// name and the loopback address lead to that host's store, devices and kernel component.
#pragma once

#include <string_view>

namespace nSimulation
{

// Made on the thread that is to play the host, and destroyed there.
class tRunningOn
{
public:
    // Takes the name of a tHost, which has to outlive this.
    explicit tRunningOn(std::string_view host);
    ~tRunningOn();
    tRunningOn(const tRunningOn&) = delete;
    tRunningOn& operator=(const tRunningOn&) = delete;

private:
    const std::string_view _before;
};

}

// All hosts share this process. While one of these lives, its thread plays another host: the empty name, the loopback
// name and the loopback address then lead to that host's store, devices and kernel component.
#pragma once

#include <string_view>

namespace nSimulation
{

class tRunningOn
{
public:
    // The name of a tHost, which has to outlive this.
    explicit tRunningOn(std::string_view host);
    ~tRunningOn();
    tRunningOn(const tRunningOn&) = delete;
    tRunningOn& operator=(const tRunningOn&) = delete;

private:
    const std::string_view _before;
};

}

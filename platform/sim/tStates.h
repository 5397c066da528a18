// What a service of the platform remembers of the simulation, a host or a device. Each service declares its own state
// in its own file, and finds it by its type:
//
//     struct tEngines : iState { ... };
//     tEngines& engines = device.states.get<tEngines>();
#pragma once

#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <vector>

namespace nSimulation
{

// What one service remembers of one owner.
struct iState
{
    virtual ~iState() = default;

    // Adds a line for each thing that somebody has taken and not given back.
    virtual void listLeftovers(std::vector<std::string>&) const {}
    // Tells the state of a device that the device was reset.
    virtual void deviceWasReset() {}
};

// All states of one owner, by their types.
class tStates
{
public:
    // Finds a state, and makes it on first use. Keep its class in the platform: the state may outlive the library.
    template <class State> State& get()
    {
        std::unique_ptr<iState>& state = _states[typeid(State)];
        if (!state) state = std::make_unique<State>();
        return static_cast<State&>(*state);
    }

    template <class Visit> void forEach(Visit visit) const
    {
        for (const auto& [type, state] : _states) visit(*state);
    }

private:
    std::map<std::type_index, std::unique_ptr<iState>> _states;
};

}

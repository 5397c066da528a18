/*
 * Keeps nominal rates beside one relative error per device, and refits from those rates, so that a
 * new error replaces the old one instead of adding to it.
 */
#include "oscillators.h"

#include "sim/terminals.h"

using namespace nSimulation;

namespace
{

struct tOscillator : iState
{
    // The nominal rate in hertz, by terminal.
    std::map<std::string, long double> clocks;
    double error = 0;
};

}

void fitClock(tDevice& device, std::string_view terminal, long double hertz)
{
    tOscillator& oscillator = device.states.get<tOscillator>();
    oscillator.clocks[std::string(terminal)] = hertz;
    terminalOf(device, terminal).apply(squareWave(hertz * (1 + oscillator.error)));
}

void setClockError(tDevice& device, double relativeError)
{
    tOscillator& oscillator = device.states.get<tOscillator>();
    oscillator.error = relativeError;
    // Refitting only assigns to keys that exist, so the loop stays valid.
    for (const auto& [terminal, hertz] : oscillator.clocks) fitClock(device, terminal, hertz);
}

double clockErrorOf(tDevice& device)
{
    return device.states.get<tOscillator>().error;
}

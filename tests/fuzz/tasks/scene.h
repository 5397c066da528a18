// What the parts of the fuzz target of tasks share: choices made by bytes, the bench that they chose, and the steps.
#pragma once

#include "kvaqxfu/tTask.h"
#include "kvaqxfu/tWatchdogTask.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "simulatedProducts.h"

#include <iostream>

namespace nTaskFuzzing
{

using namespace nKVEXL200;
using nKVVLU100::iValue;
using nSimulation::tDevice;

void expect(bool promise, const char* what);

bool isTracing();

void trace(const auto&... parts)
{
    if (!isTracing()) return;
    const auto show = []<class T>(const T& part) {
        if constexpr (std::is_convertible_v<T, tWideView>)
            std::cerr << std::string(tWideView(part).begin(), tWideView(part).end()) << ' ';
        else if constexpr (requires { std::cerr << part; })
            std::cerr << part << ' ';
        else
            std::cerr << "... ";
    };
    (show(parts), ...);
    std::cerr << '\n';
}

// Once the bytes have run out every choice is the first, and nothing that is rare happens. Never make two among the
// arguments of one call: compilers differ in their order.
class tChoices
{
public:
    explicit tChoices(std::span<const uint8_t> bytes) : _bytes(bytes) {}

    bool areUsedUp() const { return _bytes.empty(); }
    size_t below(size_t count);
    bool onceIn(size_t count) { return below(count) == count - 1; }
    template <class List> auto oneOf(const List& list) { return list[below(std::size(list))]; }
    template <class T> T oneOf(std::initializer_list<T> list) { return list.begin()[below(list.size())]; }

    // Those that are likely to be taken, and those that are likely to hurt.
    double anyNumber();
    const char16_t* anyText();
    const char16_t* anyTerminal();

private:
    std::span<const uint8_t> _bytes;
};

struct tScene : tChoices
{
    // Builds the bench.
    explicit tScene(std::span<const uint8_t>);

    // Until the end of the next step, one of its requests or allocations will be refused.
    void plantRefusal();
    void endRefusals();
    void unplugOrPlugIn();
    void resetADevice();
    // When all tasks are gone.
    void expectNothingLeft();

    nSimulation::tSimulation simulation;
    std::vector<tDevice*> racks;
    std::vector<tDevice*> modules;
    bool isRefusing = false;

private:
    void assemble();
    void wire();

    std::string _unplugged;
    bool _hasLostRequests = false;
};

// "mod1/ai0"
std::u16string nameOn(const tDevice&, std::u16string_view channel);

// Of values::channelType; 0 without channels.
int32_t typeOf(tTask&);
void addChannels(tScene&, tTask&, tStatus2&);

void chooseTiming(tScene&, tTask&, tStatus2&);
void chooseTrigger(tScene&, tTask&, tStatus2&);
void setAnything(tScene&, tTask&, tStatus2&);
void getAnything(tScene&, tTask&, tStatus2&);
// One of the few attributes that take a change to the hardware.
void changeWhileRunning(tScene&, tTask&, tStatus2&);

void useWatchdog(tScene&, tWatchdogTask&, tStatus2&);

}

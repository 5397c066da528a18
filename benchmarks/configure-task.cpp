// What it costs to take a clocked task from its channel names to its compiled records, beside the one thing that no
// expert can save: running its installer. The aims: at 256 channels at most 20 times the installers, and at most 1.25
// times the cost per channel at 32.
#include "bench.h"
#include "kvaqxfu/tTask.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "tBareExpert.h"

#include <chrono>
#include <cstdio>

using namespace nKVMEX100;
using nKVMRX100::tProductDescriptor;

namespace
{

constexpr uint32_t channelsPerModule = 32;

uint32_t modulesFor(uint32_t channels)
{
    // Rounds up, so that a partly filled module counts as a whole one: 32 channels give 63 / 32 =
    // 1, and 33 give 64 / 32 = 2.
    return (channels + channelsPerModule - 1) / channelsPerModule;
}

// Lists the modules by number from 1, each with a range of channels from 0. For 33 channels that
// is "mod1/ai0:31, mod2/ai0:0".
std::u16string namesOf(uint32_t channels)
{
    std::string names;
    for (uint32_t module = 0; module < modulesFor(channels); ++module)
    {
        // The loop ends with the last module that has a channel, so at least one is left here and
        // the unsigned subtraction can't wrap.
        const uint32_t last = std::min(channels - module * channelsPerModule, channelsPerModule) - 1;
        names += (module ? ", mod" : "mod") + std::to_string(module + 1) + "/ai0:" + std::to_string(last);
    }
    // Widens each char by itself, which is enough because the names are plain ASCII.
    return {names.begin(), names.end()};
}

double microsecondsOf(auto work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
}

double timeTask(tWideView names, tStatus2& status)
{
    // Made before the clock starts and destroyed after it has stopped, so neither end of the
    // task's life is in the result.
    nKVEXL200::tTask task;
    return microsecondsOf([&] {
        task.createChannels(names, status);
        task.setAttribute(nKVEXL200::onTiming(), attributes::sampleTimingType, values::sampleTimingType::sampleClock,
                          status);
        task.setAttribute(nKVEXL200::onTiming(), attributes::sampleClockRate, 1000.0, status);
        task.verify(status);
    });
}

// Those of one product's device, timing and channel experts.
class tInstallers
{
public:
    // Makes the attributes once, so that `time` doesn't count their allocation. The product is
    // kept by reference and has to outlive this object.
    tInstallers(const tProductDescriptor& product, const tProductFamily& family)
        : _product(product), _device(family.sheets[tableColumn::aiDevice]),
          _timing(family.sheets[tableColumn::aiTiming]), _channel(family.sheets[tableColumn::aiChannel])
    {}

    double time(uint32_t devices, uint32_t channels, tStatus2& status)
    {
        // The same three experts serve every repetition, so each installer meets the attributes as
        // the run before left them.
        return microsecondsOf([&] {
            for (uint32_t i = 0; i < devices; ++i)
            {
                runProductInstaller(tableColumn::aiDevice, _product, _device, status);
                runProductInstaller(tableColumn::aiTiming, _product, _timing, status);
            }
            for (uint32_t i = 0; i < channels; ++i)
                runProductInstaller(tableColumn::aiChannel, _product, _channel, status);
        });
    }

private:
    const tProductDescriptor& _product;
    tBareExpert _device, _timing, _channel;
};

void measure(const tProductDescriptor& chassis, const tProductDescriptor& module, tStatus2& status)
{
    nSimulation::tSimulation simulation;
    // One chassis in front of eight modules: at 32 channels each, just enough for the 256 of the
    // longest list below.
    std::vector<tBenchProduct> products(9, &module);
    products[0] = &chassis;
    assembleBench(simulation, products, status);
    const tProductRow* chassisRow = findProductRow(chassis, status);
    const tProductRow* moduleRow = findProductRow(module, status);
    // Both rows are dereferenced next, so a failed look-up has to end here.
    if (status.isError()) return;
    tInstallers ofChassis(chassis, chassisRow->family), ofModule(module, moduleRow->family);

    std::printf("channels  microseconds  over installers  per channel\n");
    for (const uint32_t channels : {1u, 8u, 32u, 64u, 128u, 256u})
    {
        // The best of many runs, since whatever else the machine does only ever adds time.
        const std::u16string names = namesOf(channels);
        double task = std::numeric_limits<double>::infinity(), installers = task;
        for (int run = 0; run < 200; ++run)
        {
            // Stays outside both timings.
            simulation.clearLog();
            task = std::min(task, timeTask(names, status));
            // The channel installers run for the chassis as well as for the modules. At 64
            // channels that makes 1 + 2 runs for devices and timing, and 64 + 64 for channels.
            // Each minimum is taken by itself, so the two may come from different runs.
            installers = std::min(installers, ofChassis.time(1, channels, status) +
                                                  ofModule.time(modulesFor(channels), channels, status));
        }
        // One status gathers the errors of all the runs, and a failure ends the table before its
        // row is printed.
        if (status.isError()) return;
        // The third column belongs to the first aim. For the second, compare the last column at
        // 256 channels with that at 32.
        std::printf("%8u  %12.1f  %15.1f  %11.2f\n", channels, task, task / installers, task / channels);
    }
}

}

int main()
{
    tStatus2 status;
    const tProductDescriptor* chassis = nKVMRX100::findProductDescriptorByName("kMOD-Q123", status);
    const tProductDescriptor* module = nKVMRX100::findProductDescriptorByName("kMOD-Q145", status);
    // The descriptors are dereferenced only once both look-ups have succeeded.
    if (!status.isError()) measure(*chassis, *module, status);
    if (status.isError())
        std::fprintf(stderr, "error %d in %s, line %u\n", status.code(), status.path(), status.line());
    return status.isError();
}

/*
 * Keeps a simulated bench with its drivers and runs all work on it as printed steps. start fills
 * the list of drivers, the steps use it until the status holds an error, and shutDown empties it
 * and looks for what is left behind. Each step clears the simulation's log first, so the
 * operations printed with it are its own. The subject is set before work on a device and left
 * alone after an error, so that it still names the place of the failure.
 */
#include "tSession.h"

#include "kvfwku/tDriverBroker.h"
#include "numberNames.h"
#include "texts.h"

using namespace nSimulation;
namespace tDriverBroker = nKVRTL120::tDriverBroker;

namespace
{

// Names a control operation. Some codes by which converters are asked for their states mean something else to other
// primitives, so the name also depends on the primitive.
std::string nameOfPrimitiveOperation(const tLogEntry& entry)
{
    const auto contains = [](std::string_view text, std::string_view part) { return text.find(part) != text.npos; };
    // The kind of primitive is told by its name within the target.
    const bool isConverter = contains(entry.target, "FrontEnd") || contains(entry.target, "DAC");
    std::string_view name;
    // The first name found is taken for want of a better one. A later one replaces it if it suits
    // the primitive: with "Status" in it for a converter, without it for others.
    for (const char* group : {"controls::supervisor", "controls::primitive"})
        for (const tNamedNumber& known : allNumbered(group, entry.code))
            if (name.empty() || contains(known.name, "Status") == isConverter) name = known.name;
    // Replaces only the first word of the logged name and keeps what follows the space. An unknown
    // code keeps the logged name.
    return name.empty() ? entry.name : std::string(entry.name).replace(0, entry.name.find(' '), name);
}

// Shows at most 16 bytes: an answer of 20 gives those and then "... (20 bytes)". An empty answer
// prints nothing.
void printAnswer(std::span<const uint8_t> bytes, FILE* out)
{
    constexpr size_t mostShown = 16;
    if (!bytes.empty()) std::fputs(":", out);
    for (const uint8_t byte : bytes.first(std::min(bytes.size(), mostShown))) std::fprintf(out, " %02X", byte);
    if (bytes.size() > mostShown) std::fprintf(out, " ... (%zu bytes)", bytes.size());
}

}

tSession::tSession(const tOptions& options)
    : _products(chooseProducts(options.products)), _log(options.log), _out(options.csv ? stderr : stdout)
{}

// Stops what is still running when shutDown wasn't reached, for example after an exception. After
// shutDown the list is empty and nothing happens.
tSession::~tSession()
{
    withDroppedStatus([&](tStatus2& dropped) { stopDrivers(dropped); });
}

void tSession::start(tStatus2& status)
{
    assembleBench(simulation, _products, status);
    printDevices();
    step("Starting", status, [&] {
        std::string rows;
        for (const tDevice& device : simulation.devices())
        {
            // Accessories get no driver, so the list of drivers can be shorter than that of
            // devices.
            if (device.kind == tDeviceKind::accessory) continue;
            setSubject("device", device.name);
            tDriverBroker::startDriver(device.guid, status);
            if (status.isError()) break;
            auto object = tDriverBroker::createDriverClient(device.guid, {}, status);
            // Added before the status is checked, because the driver already runs: stopDrivers has
            // to find it even when its client couldn't be made.
            drivers.push_back({&device, nKVOBX100::castOwned<nKVRTL120::iDriverClient>(std::move(object), status)});
            if (status.isError()) break;
            drivers.back().client->start(status);
            rows += row(device.name + " started by", std::string(drivers.back().client->getClass(status).getName()));
        }
        return rows;
    });
}

void tSession::shutDown(tStatus2& status)
{
    std::vector<std::string> leftovers;
    // Stopping the drivers sets the subject anew, so that of an earlier failure is kept here and
    // put back below.
    const std::optional<std::string> failedBefore = status.isError() ? std::optional(_subject) : std::nullopt;
    // step does nothing under an error, so the shutdown gets a status of its own and runs in any
    // case.
    withOwnStatus(status, [&](tStatus2& ending) {
        step("Shutting down", ending, [&] {
            stopDrivers(ending);
            leftovers = simulation.leftovers();
            if (leftovers.empty()) return std::string("  done, and nothing is left behind\n");
            // Leftovers belong to no device in particular. If a driver failed to stop, its name
            // stays.
            if (!ending.isError()) _subject.clear();
            report(ending, statuses::internalFault);
            return std::string();
        });
    });
    _subject = failedBefore.value_or(_subject);
    // Printed outside the step, which shows only "failed" in place of its outcome.
    for (const std::string& leftover : leftovers) print(row("left behind", leftover));
}

// Goes from the last driver to the first, so modules stop before their chassis. Each entry is
// removed once it is handled, which makes a second call harmless.
void tSession::stopDrivers(tStatus2& status)
{
    for (; !drivers.empty(); drivers.pop_back())
    {
        if (!status.isError()) setSubject("device", drivers.back().device->name);
        // The client has to go before its driver is stopped.
        drivers.back().client = nullptr;
        // With a status of its own, a driver is stopped even if one before it failed.
        withOwnStatus(status, [&](tStatus2& own) { tDriverBroker::stopDriver(drivers.back().device->guid, own); });
    }
}

void tSession::step(const std::string& title, tStatus2& status, const std::function<std::string()>& work)
{
    if (status.isError()) return;
    print("\n" + title + "\n");
    simulation.clearLog();
    // The work's text is held back until the operations are printed. On failure it is dropped,
    // including rows that were already complete.
    const std::string outcome = work();
    if (_log) printControlOperations();
    print(status.isError() ? "  failed\n" : outcome);
}

// Doesn't look at errors itself. Callers have to check the status first, or the place of a failure
// is lost.
void tSession::setSubject(const std::string& kind, const std::string& name)
{
    _subject = row(kind, name);
}

void tSession::print(const std::string& text) const
{
    std::fputs(text.c_str(), _out);
    std::fflush(_out);
}

void tSession::printDevices()
{
    for (const tDevice& device : simulation.devices())
    {
        const tBenchProduct sold =
            withDroppedStatus([&](tStatus2& dropped) { return findBenchProduct(device.productID, dropped); });
        const nKVMRX100::tProductDescriptor& product = *sold.product;
        const std::string named = device.name + ": " + textOf(sold);
        const uint32_t slots = product.chassisCaps ? product.chassisCaps->moduleSlots : 0;
        // Only a product with chassis data gets a headline. Others are rows by slot, counted from
        // 1, so position 0 is "slot 1".
        print(product.chassisCaps
                  ? named + ", a simulated " + kindOf(product) + " with " + std::to_string(slots) +
                        (slots == 1 ? " slot" : " slots") + (runsTasks(product) ? "\n" : "; it runs no tasks\n")
                  : row("slot " + std::to_string(device.position + 1), named + ", " + kindOf(product)));
    }
}

void tSession::printControlOperations() const
{
    for (const tLogEntry& entry : simulation.log())
    {
        const bool isToPrimitive = entry.request == tRequest::primitiveOperation;
        // A new route is printed by its name. If its code is 0, the check further down keeps it
        // from being printed a second time.
        const bool makesRoute = entry.request == tRequest::route && entry.name.starts_with("connect");
        if (makesRoute) std::fprintf(_out, "    > %s", entry.name.c_str());
        if (makesRoute && entry.status != 0) std::fprintf(_out, " (status %d)", entry.status);
        if (makesRoute) std::fputs("\n", _out);
        if (entry.request == tRequest::storeLookUp || entry.request == tRequest::runtimeStep || entry.code == 0)
            continue;
        const std::string name = isToPrimitive ? nameOfPrimitiveOperation(entry) : entry.name;
        // Keeps what follows the last colon of a primitive's target. Without a colon, rfind gives
        // npos, npos + 1 is 0, and the whole target stays.
        const std::string target = entry.target.substr(isToPrimitive ? entry.target.rfind(':') + 1 : 0);
        std::fprintf(_out, "    > %-*s %4u %s", isToPrimitive ? 52 : 6, target.c_str(), entry.code, name.c_str());
        printAnswer(entry.out, _out);
        if (entry.status != 0) std::fprintf(_out, " (status %d)", entry.status);
        std::fputs("\n", _out);
    }
}

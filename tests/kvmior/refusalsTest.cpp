// Whatever drives a device outside a task: its caller hears of each refusal, and one that couldn't be initialized does
// nothing but say so.
#include "fixtures/tTestChassis.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvaqxfu/networkDeviceInterfaces.h"
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "kvcnru/iEthernetKMODStateController.h"
#include "kvcnru/tChassisReserver.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"
#include "numbers/controls.h"

using namespace nKVRTL120;
using namespace nSimulation;
using nKVCLB110::iCalibrationManager;
using nKVCNR100::iEthernetKMODStateController;
using nKVMRX100::tKMODCartridgeBaseAORuntimeManager;
using nKVMRX100::tMIOEEPROMRuntimeManager;
using nKVTDM100::iNetworkDeviceController2;

namespace
{

// Wraps work on one interface into a function on a plain object, so that operations of different
// interfaces fit into one table. The cast is dereferenced at once, hence an operation may be
// listed only for classes that offer its interface.
template <class Interface, class Work> auto through(Work work)
{
    return [work](tObject& object, tStatus2& status) { work(*castTo<Interface>(&object), status); };
}

// One thing a caller can ask for. It has to tell of a failure through the status, as the tests
// look at nothing else that it returns.
struct tOperation
{
    const char* name;
    std::function<void(tObject&, tStatus2&)> run;
};
using tOperations = std::vector<tOperation>;

// A class together with the bench it needs: the products to set up, the name of the device among
// them that the object drives, and how to initialize it. The last is a function because output
// managers are configured with a product descriptor, while the others get just a proxy.
struct tSubject
{
    std::string className;
    std::vector<std::string> products;
    const char* device;
    std::function<void(tObject&, tDriverProxy&, tStatus2&)> initialize;
    tOperations operations;
};

template <class Interface> void initializeBy(tObject& object, tDriverProxy& proxy, tStatus2& status)
{
    castTo<Interface>(&object)->initialize(proxy, status);
}

// Finds the product through the simulated device that has the proxy's GUID. Both the device and
// its descriptor are dereferenced, so the device must belong to the simulation in use.
void configureOutputs(tObject& object, tDriverProxy& proxy, tStatus2& status)
{
    const auto* product =
        nKVMRX100::getProductDescriptorByID(tSimulation::inUse()->findDevice(proxy.getDeviceGUID())->productID, status);
    castTo<tKMODCartridgeBaseAORuntimeManager>(&object)->configure({}, proxy.getDeviceGUID(), *product, status);
}

// Takes the first list by value and extends that copy, so a shared list such as ofClients stays as
// it is. The tables below are built from one another while the program starts, so each must be
// defined after those it joins.
tOperations joined(tOperations first, const tOperations& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Beginning and ending a reset share one operation and one status, so a refusal in either half has
// to show in the same place.
const tOperations ofClients = {
    {"start", through<iDriverClient>([](auto& client, tStatus2& status) { client.start(status); })},
    {"reset", through<iDriverClient>([](auto& client, tStatus2& status) { client.reset(status); })},
    {"begin and end a reset", through<nKVRTL100::iDriverClientCompatibilityAdapter>([](auto& client, tStatus2& status) {
         client.beginReset(status);
         client.endReset(status);
     })}};

const tOperations ofChassis = joined(
    ofClients, {{"buffer sizes", through<nKVCHC100::iDMAEndpointBufferSizeAccessor>([](auto& client, tStatus2& status) {
                     tVector<uint32_t> sizes;
                     client.getDMAEndpointBufferSizes(sizes, status);
                 })},
                {"temperatures", through<iDriverClient>([](auto& client, tStatus2& status) {
                     // An object whose initialization failed may have no sensors to give. The
                     // report below turns that into an error, which the second test demands of
                     // each operation; without it a missing interface would look like success.
                     auto* sensors = interfaceOf<nKVTDM100::iDeviceTempSensor>(client, status);
                     tVector<double> degrees;
                     if (sensors) return sensors->readTemperatures(degrees, status);
                     // To offer none is an answer too.
                     report(status, statuses::missingObject);
                 })}});

// In the first test each operation gets an object of its own, so unreserve and disconnect run
// there without a reserve or connect before them. In the second, all run one after another on the
// same object.
const tOperations ofNetworkChassis = joined(
    ofChassis,
    {{"connect", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) { c.connect(s); })},
     {"disconnect", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) { c.disconnect(s); })},
     {"reset if needed", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) { c.resetIfNeeded(0, s); })},
     {"reset device", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) { c.resetDevice(s); })},
     {"exemption", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) { c.isExemptFromReservation(s); })},
     {"reservation info", through<iEthernetKMODStateController>([](auto& c, tStatus2& s) {
          nKVCNR100::tReservationInfo info;
          c.getReservationInfo(info, s);
      })},
     {"reserve", through<iNetworkDeviceController2>([](auto& c, tStatus2& s) { c.reserve(0, 1000, s); })},
     {"unreserve", through<iNetworkDeviceController2>([](auto& c, tStatus2& s) { c.unreserve(1000, s); })},
     {"reservation state",
      through<iNetworkDeviceController2>([](auto& c, tStatus2& s) { c.getReservationState(1000, s); })},
     {"refresh", through<iNetworkDeviceController2>([](auto& c, tStatus2& s) { c.refreshConnectionInfo(s); })},
     {"reconnect", through<iNetworkDeviceController2>([](auto& c, tStatus2& s) { c.refreshAndReconnect(s); })},
     {"firmware", through<nKVTDM100::iDeviceFirmwareVersionProvider>([](auto& c, tStatus2& s) {
          tCaseInsensitiveWString version;
          c.getFirmwareVersion(version, s);
      })}});

// The manager is destroyed with a status apart from the one used to create it, so an error in
// creating isn't handed to the destruction.
const tOperations ofModules =
    joined(ofClients, {{"calibration manager", through<nKVCLB100::iCalibrationManagerBroker>([](auto& c, tStatus2& s) {
                            c.createCalibrationManager(s);
                            withOwnStatus(s, [&](tStatus2& own) { c.destroyCalibrationManager(own); });
                        })}});

// Closing gets a status apart from the one used for opening. If opening fails before it sets the
// token, closing is called with 0.
const tOperations ofCalibration = {
    {"session", through<iCalibrationManager>([](auto& manager, tStatus2& status) {
         uint32_t token = 0;
         manager.openSession(u"KV", token, status);
         withOwnStatus(status, [&](tStatus2& own) { manager.closeSession(1, token, own); });
     })},
    {"date", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.getCalibrationDate(1, s); })},
    {"temperature", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.getCalibrationTemperature(1, s); })},
    {"password", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.changePassword(u"KV", u"KV", s); })},
    {"text", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.getCalibrationText(s); })},
    {"new text", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.setCalibrationText(u"a", s); })},
    {"length of texts",
     through<iCalibrationManager>([](auto& m, tStatus2& s) { m.getMaximumCalibrationTextLength(s); })},
    {"self-calibration", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.isSelfCalibrationSupported(s); })},
    {"block value", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.getCalibrationBlockValue(s); })}};

// The restore is kept apart from the common list because just one of the two calibration managers
// below is asked for it.
const tOperations ofSelfCalibration =
    joined(ofCalibration,
           {{"restore", through<iCalibrationManager>([](auto& m, tStatus2& s) { m.restoreExternalCalibration(s); })}});

// The steps of one write form a single operation, because they depend on their order: open, begin,
// write, commit, finish. They share one status, so a refusal in an early step must still be there
// after the last.
const tOperations ofEEPROMs = {{"open", through<tMIOEEPROMRuntimeManager>([](auto& eeprom, tStatus2& status) {
                                    eeprom.open(status);
                                    eeprom.beginWrite(status);
                                    eeprom.writeCalibrationTemperature(20, status);
                                    eeprom.commitWrites(status);
                                    eeprom.finishAccess(status);
                                })}};

// Calibration data comes first, then start, update and stop. The status is shared, so an error
// from any step has to last through the later ones.
const tOperations ofOutputs = {
    {"zero", through<tKMODCartridgeBaseAORuntimeManager>([](auto& outputs, tStatus2& status) {
         outputs.readCalibrationData(0, tBytes(1024, 1), status);
         outputs.startRuntime(status);
         outputs.updateOutputs(status);
         outputs.stopRuntime(status);
     })}};

const std::vector<tSubject>& subjects()
{
    // The list is built at the first call, from tables that are complete by then, and lives until
    // the program ends, so a bench can hold a reference to its entry. Some classes are listed with
    // more than one set of products, because what carries the device changes the requests that are
    // made.
    static const std::vector<tSubject> list = {
        {"tKMODChassisDriverClient", {"kMOD-Q123"}, "rack1", initializeBy<iDriverClient>, ofChassis},
        {"tOrlenDriverClient", {"kMOD-Q136", "kMOD-Q142"}, "rack1", initializeBy<iDriverClient>, ofNetworkChassis},
        {"tSorvikDriverClient", {"kMOD-Q140", "kMOD-Q142"}, "rack1", initializeBy<iDriverClient>, ofNetworkChassis},
        {"tKMODCartridgeDriverClient", {"kMOD-Q190"}, "mod1", initializeBy<iDriverClient>, ofModules},
        {"tKMODCartridgeDriverClient", {"kMOD-Q136", "kMOD-Q142"}, "mod1", initializeBy<iDriverClient>, ofModules},
        {"tKMODCartridgeCalibrationManager", {"kMOD-Q142"}, "mod1", initializeBy<iCalibrationManager>, ofCalibration},
        {"tQ145CalibrationManager", {"kMOD-Q145"}, "mod1", initializeBy<iCalibrationManager>, ofSelfCalibration},
        {"tKMODCartridgeEEPROMRuntimeManager",
         {"kMOD-Q142"},
         "mod1",
         initializeBy<tMIOEEPROMRuntimeManager>,
         ofEEPROMs},
        {"tKMODCartridgeAORuntimeManager", {"kMOD-Q190"}, "mod1", configureOutputs, ofOutputs},
        {"tKMODCartridgeDSA_AORuntimeManager", {"kMOD-Q188"}, "mod1", configureOutputs, ofOutputs}};
    return list;
}

// Nothing: an allocation.
constexpr std::optional<tRequest> kinds[] = {tRequest::deviceOperation,    tRequest::service,     tRequest::storeLookUp,
                                             tRequest::primitiveOperation, tRequest::runtimeStep, {}};

// The subject's device, whose driver has started.
struct tRefusalBench : tTestBench
{
    // The driver is started on rack1 even when the subject is a module. An error here, or in a
    // later create, stays in the bench's status and comes to light in the destructor.
    explicit tRefusalBench(const tSubject& subject) : tTestBench(subject.products), subject(subject)
    {
        tDriverBroker::startDriver(device("rack1").guid, status);
    }
    ~tRefusalBench()
    {
        tDriverBroker::stopDriver(device("rack1").guid, status);
        EXPECT_EQ(status.code(), 0);
    }

    std::unique_ptr<tObject> create() { return newInstanceOf<tObject>("nKVMRX100::" + subject.className, status); }
    int32_t initialize(tObject& object)
    {
        // The code goes back to the caller instead of into the bench's status, because a refused
        // initialization is expected in the second test and must not fail the destructor's check.
        tStatus2 own;
        tDriverProxy proxy(device(subject.device).guid, own);
        subject.initialize(object, proxy, own);
        return own.code();
    }
    // Refuses the n-th request of its kind. False when the work makes so many no more.
    template <class Work> bool refuseDuring(std::optional<tRequest> kind, uint32_t n, Work work)
    {
        // With the log emptied here, entry n - 1 of a kind is the n-th request of the work.
        // isForgiven and descriptionOf rely on that.
        clearLog();
        kind ? refuse(*kind, n, scriptedRefusal) : nAllocationScript::refuse(n);
        work();
        // A refusal that is still pending was never reached, so the work made fewer than n
        // requests of the kind. This must be read before the scripts are cleared.
        const bool wasRefused = kind ? !isRefusalPending() : !nAllocationScript::isRefusalPending();
        // A refusal left over would strike the next request, for instance while the following
        // object is created.
        clearScripts();
        nAllocationScript::refuse(0);
        return wasRefused;
    }

    const tSubject& subject;
    tStatus2 status;
};

// An EEPROM can be reached, and so mended, also on a module that doesn't tell what it is.
bool isForgiven(const tRefusalBench& bench, std::optional<tRequest> kind, uint32_t n)
{
    // Applies to whichever subject is tested, not to EEPROMs alone. The entry is looked up in the
    // log, so ask only after a refusal that did happen and before the log is cleared.
    if (kind != tRequest::deviceOperation) return false;
    const tLogEntry refused = bench.log(*kind).at(n - 1);
    return refused.target == "mod1" && refused.code == controls::device::getProductID;
}

std::string descriptionOf(const tRefusalBench& bench, std::optional<tRequest> kind, uint32_t n)
{
    // Allocations aren't looked up in the log, so their number is all there is to tell.
    if (!kind) return "allocation " + std::to_string(n);
    const tLogEntry refused = bench.log(*kind).at(n - 1);
    return refused.target + " " + refused.name + " " + std::to_string(refused.code);
}

}

TEST(Refusals, areHeardOfByWhoeverDrivesADevice)
{
    for (const tSubject& subject : subjects())
        for (const tOperation& operation : subject.operations)
        {
            SCOPED_TRACE(subject.className + " " + subject.products.back() + ": " + operation.name);
            tRefusalBench bench(subject);
            // Refuses the first request, then the second, and so on until the work gets by without
            // meeting the refusal. An operation with three requests of a kind runs four times: n =
            // 1 to 3 must end in an error, and n = 4 must not and ends the loop.
            for (const auto kind : kinds)
                for (uint32_t n = 1;; ++n)
                {
                    // A new object for each n, since a refusal may leave the last one half
                    // changed. It is initialized before the refusal is set, so the requests of
                    // initializing aren't counted.
                    const auto object = bench.create();
                    ASSERT_EQ(bench.initialize(*object), 0);
                    tStatus2 status;
                    const bool wasRefused = bench.refuseDuring(kind, n, [&] { operation.run(*object, status); });
                    if (wasRefused && isForgiven(bench, kind, n)) continue;
                    // Checks both directions: a refusal must be heard of, and an undisturbed run
                    // must report no error.
                    EXPECT_EQ(status.isError(), wasRefused)
                        << status.code() << " " << (wasRefused ? descriptionOf(bench, kind, n) : "");
                    if (!wasRefused) break;
                }
        }
}

TEST(Refusals, ofTheirBeginningLeaveNothingThatWorks)
{
    for (const tSubject& subject : subjects())
    {
        SCOPED_TRACE(subject.className + " " + subject.products.back());
        tRefusalBench bench(subject);
        // Each operation must fail and leave the log empty, which means that it stopped before
        // making a request. Clearing the log here loses the refused entry, so callers pass its
        // description as finished text.
        const auto expectNothingToWork = [&](tObject& object, const std::string& refused) {
            for (const tOperation& operation : subject.operations)
            {
                bench.clearLog();
                tStatus2 status;
                operation.run(object, status);
                EXPECT_TRUE(status.isError() && bench.log().empty()) << operation.name << " after " << refused;
            }
        };
        // An object that was never initialized is held to the same rule as one whose
        // initialization failed.
        expectNothingToWork(*bench.create(), "nothing");
        for (const auto kind : kinds)
            for (uint32_t n = 1;; ++n)
            {
                const auto object = bench.create();
                int32_t code = 0;
                if (!bench.refuseDuring(kind, n, [&] { code = bench.initialize(*object); })) break;
                // Initialization may get over a refusal without an error. Then the object is free
                // to work and nothing is expected of it.
                if (code < 0) expectNothingToWork(*object, descriptionOf(bench, kind, n));
            }
    }
}

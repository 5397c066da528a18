/*
 * Joins the parts of a digital task: its attributes, a timing expert for each direction, the
 * single-point records and the stream builder. Initialization sets up both directions, and later
 * calls pick one by whether the task is an output. Control operations pass through one function,
 * which fixes the order of stream, single points and engine for each step.
 */
#include "kvmiox/tmx5/cdio/tTMX5CDIODeviceExpert.h"

#include "kvdgxu/tDigChannelExpert.h"
#include "kvmiox/tmx5/cdio/attributeHashes.h"
#include "kvmiox/tmx5/cdio/streamBuilders.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

const tRegistration<tTMX5CDIODeviceExpert> registration{"nKVMEX100::tTMX5CDIODeviceExpert"};

}

void* tTMX5CDIODeviceExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tDigDeviceExpert, iControlProviderExpert>(this, key);
}

std::unique_ptr<tDigChannelExpert> tTMX5CDIODeviceExpert::_createChannelExpert(tStatus2& status)
{
    return newInstanceOf<tDigChannelExpert>("nKVMEX100::tCDIOChannelExpert", status);
}

tStreamBuilderNames tTMX5CDIODeviceExpert::_getStreamBuilderNames() const
{
    // The order is that of the struct's fields: input, change detection, output. All are plain
    // strings, so the compiler wouldn't notice a swap.
    return {tTMX5CDIOInputStreamSettingsBuilder::className, tTMX5ProgIOChangeDetectionStreamSettingsBuilder::className,
            tTMX5CDIOOutputStreamSettingsBuilder::className};
}

void tTMX5CDIODeviceExpert::_initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                        tStatus2& status)
{
    tWithCorrelatedParts::_initialize(task, std::move(configuration), status);
    // What follows reads the node and the capabilities in _correlated, which may not be there
    // after an error.
    if (status.isError()) return;

    _deviceAttributes.initialize(&task, hashes::tTMX5CDIODeviceExpertAttributeHash{}, status);
    _buffers.addTo(_deviceAttributes, status);
    if (hasSinglePoint()) _deviceAttributes.addAttribute(_singlePointInputSetting, status);
    _correlated.capabilities->installAttributes(tableColumn::cdioDevice, _deviceAttributes, status);
    // Both directions are initialized, because _timing chooses between them later by the direction
    // of the channels.
    _outputTiming.initialize(_context(), *_correlated.node, status);
    _inputTiming.initialize(_context(), *_correlated.node, status);
    // Comes after the timing experts, since the single-point records take controller IDs from
    // them.
    if (hasSinglePoint()) initializeSinglePoint(status);
}

void tTMX5CDIODeviceExpert::initializeSinglePoint(tStatus2& status)
{
    // A chassis whose engines have names finds the engine without its ID.
    const auto engineOf = [&](const tTMX5CDIOTimingExpert& timing) {
        return _context().numbersEngines() ? timing.getControllerID() : noRuntimePrimitiveID;
    };
    // One name serves both records, so input and output share a wait object.
    const tNarrowString waitObject = uniqueWaitObjectName(status);
    _inputPoint.initialize(_context(), "nKVMRX100::tInputHWTSPControllerSupervisor", 0, engineOf(_inputTiming),
                           waitObject, status);
    _outputPoint.initialize(_context(), "nKVMRX100::tOutputHWTSPControllerSupervisor", 1, engineOf(_outputTiming),
                            waitObject, status);
    _waiting.initialize(*_parts.task);
}

tTMX5CDIOTimingExpert& tTMX5CDIODeviceExpert::_timing()
{
    if (_isOutput()) return _outputTiming;
    return _inputTiming;
}

tObject* tTMX5CDIODeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // A task without channels has no direction yet, so the question goes on to the base class.
    if (wanted == staticGetClass<nKVEXL200::iTimingExpert>() && _hasChannels()) return &_timing();
    // The capabilities are tested first, so that hasSinglePoint doesn't read the product through a
    // context that isn't there yet.
    if (wanted == staticGetClass<nKVEXL200::iWaitForNextSampleClockExpert>() && _correlated.capabilities &&
        hasSinglePoint())
        return &_waiting;
    return tDigDeviceExpert::queryExpertInterface(wanted, status);
}

iAttribute* tTMX5CDIODeviceExpert::queryDeviceAttributePtr(uint32_t attributeID, tStatus2& status)
{
    // This setting is answered from here for input tasks. For an output, or before there are
    // channels, the base class decides.
    if (attributeID == attributes::singlePointInputSetting && _hasChannels() && !_isOutput())
        return _deviceAttributes.getAttributePtr(attributeID, status);
    return tWithCorrelatedParts::queryDeviceAttributePtr(attributeID, status);
}

void tTMX5CDIODeviceExpert::addStreamOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (_timedBuilder && !status.isError()) _timedBuilder->addControlOperations(step, list, status);
}

// A task only goes one way, so at most one of the two adds something.
void tTMX5CDIODeviceExpert::addSinglePointOperations(tStep step, tControlList& list, tStatus2& status) const
{
    _inputPoint.addControlOperations(step, list, status);
    _outputPoint.addControlOperations(step, list, status);
}

// The stream of a controller starts the engine by itself, so the engine has to be ready before it. Only an input over
// USB has its stream started before the engine is made ready, and there the engine waits for a start of its own.
void tTMX5CDIODeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    const auto addTiming = [&](tStep its) { _timing().addControlOperations(its, list, status); };
    const auto addStream = [&] { addStreamOperations(step, list, status); };
    // An input over USB starts in the order stream, prepareStart of the engine, single points,
    // start of the engine. Other tasks start with prepareStart, then the stream, the priming of an
    // output, the single points and the engine.
    const bool streamStartsFirst = !_isOutput() && _correlated.capabilities->isOnUsb();
    if (step == tStep::commit)
    {
        addStream();
        addSinglePointOperations(step, list, status);
        addTiming(step);
    }
    if (step == tStep::start)
    {
        if (streamStartsFirst) addStream();
        addTiming(tStep::prepareStart);
        if (!streamStartsFirst) addStream();
        // The first values take the way that the stream has just opened, and are on the lines before the engine ticks.
        if (_isOutput()) _addPrimingStartOperations(list, status);
        addSinglePointOperations(step, list, status);
        addTiming(step);
    }
    if (step == tStep::stop)
    {
        // The engine stops first, so that it doesn't pace samples into a stream that is being
        // taken down. Its finishStop waits until the stream has stopped.
        addTiming(step);
        addSinglePointOperations(step, list, status);
        addStream();
        addTiming(tStep::finishStop);
    }
    if (step == tStep::uncommit)
    {
        // The reverse of commit: what was committed last is let go first.
        addTiming(step);
        addSinglePointOperations(step, list, status);
        addStream();
    }
}

}

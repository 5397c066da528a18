#include "kvukpu/streamProxySettings.h"

#include "kvaqxfu/streams.h"
#include "sim/tSimulatedPrimitive.h"

using namespace nKVSCL100;
using namespace nSimulation;
using nKVUKPRL100::tUserKernelProxyPrimitiveSettings;

PLATFORM_CLASS_KEY(tUserKernelProxyPrimitiveSettings);
PLATFORM_CLASS_KEY(tNetworkProxyPrimitiveSettings);

namespace
{

// The state of the simulation: the streams that dispatchers offer, by runtime and name. This takes the place of the way
// between the processes. Two runtimes may bring the outputs of a module to zero at once, with streams of one name.
struct tDispatchedStreams : iState
{
    void listLeftovers(std::vector<std::string>& lines) const override
    {
        for (const auto& [key, target] : targets) lines.push_back("stream " + key.second);
    }

    std::map<std::pair<const void*, std::string>, iOutputStreamPrimitiveSupervisor*> targets;
};

template <class Use> void withDispatchedStreams(Use use)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    use(simulation->states.get<tDispatchedStreams>().targets);
}

// Offers the stream of its target under a name.
template <class Record> class tDispatcher final : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tDispatcher> ___classID;

    tDispatcher() : tSimulatedPrimitive(Record::dispatcherSupervisor) {}

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2& status) override
    {
        const Record* record = castTo<Record>(getSettings(), status);
        if (!record) return;
        auto* target =
            castTo<iOutputStreamPrimitiveSupervisor>(runtime.getPrimitiveSupervisor(record->targetID, status), status);
        if (!target) return;
        _key = {&runtime, record->streamName.c_str()};
        withDispatchedStreams([&](auto& targets) { targets[_key] = target; });
    }
    void unbind(tStatus2&) override
    {
        withDispatchedStreams([&](auto& targets) { targets.erase(std::exchange(_key, {})); });
    }

private:
    std::pair<const void*, std::string> _key;
};

// Passes what the task writes on to the stream of its name.
template <class Record>
class tProxy final : public tSimulatedPrimitive,
                     public iOutputStreamPrimitiveSupervisor,
                     public iOutputStream,
                     public iCrossEnvCopyBuffer
{
public:
    static inline tClassKey<tProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iOutputStreamPrimitiveSupervisor, iOutputStream, iCrossEnvCopyBuffer>(
            this, key);
    }

    tProxy() : tSimulatedPrimitive(Record::proxySupervisor) {}

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    iOutputStream* getOutputStream(tStatus2& status) override { return status.isError() ? nullptr : this; }
    void setCopyBufferSize(uint32_t bytes, tStatus2& status) override
    {
        if (!status.isError()) _bufferBytes = bytes;
    }

    uint32_t write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> bytes, tStatus2& status) override
    {
        if (bytes.size() > _bufferBytes) report(status, statuses::numberTooLarge);
        iOutputStream* stream = _otherEnd(status);
        return stream ? stream->write(scans, timeoutMs, bytes, status) : 0;
    }
    uint32_t getRoomInScans(tStatus2& status) override
    {
        iOutputStream* stream = _otherEnd(status);
        return stream ? stream->getRoomInScans(status) : 0;
    }

private:
    // The stream that a dispatcher offers. The proxy looks for it at each write, since it may come and go.
    iOutputStream* _otherEnd(tStatus2& status) const
    {
        const Record* record = castTo<Record>(getSettings(), status);
        if (!record) return nullptr;
        iOutputStreamPrimitiveSupervisor* target = nullptr;
        withDispatchedStreams([&](auto& targets) {
            if (const auto found = targets.find({_runtime, record->streamName.c_str()}); found != targets.end())
                target = found->second;
        });
        if (!target) report(status, statuses::notBound);
        return target ? target->getOutputStream(status) : nullptr;
    }

    const void* _runtime = nullptr;
    uint32_t _bufferBytes = 0;
};

// The three classes that belong to one kind of record.
template <class Record> struct tProxyClasses
{
    explicit tProxyClasses(std::string_view recordName) : record(recordName) {}

    tRegistration<Record> record;
    tRegistration<tProxy<Record>> proxy{Record::proxySupervisor};
    tRegistration<tDispatcher<Record>> dispatcher{Record::dispatcherSupervisor};
};

const tProxyClasses<tUserKernelProxyPrimitiveSettings> local{"nKVUKPRL100::tUserKernelProxyPrimitiveSettings"};
const tProxyClasses<tNetworkProxyPrimitiveSettings> remote{"nKVSCL100::tNetworkProxyPrimitiveSettings"};

}

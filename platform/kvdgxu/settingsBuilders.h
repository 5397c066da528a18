// The two halves of a digital compile. The immediate settings builder hands the task a record for each port; the
// stream builder adds whatever moves the samples, and tells the channel group its stream.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvdgxu/tDigDeviceParts.h"

namespace nKVDGX100
{

// Makes the records of a device's ports. A device's library derives from it to fill in what only its own records have.
class tImmedDigSettingsBuilder : public tObject
{
public:
    static tClassKey<tImmedDigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    ~tImmedDigSettingsBuilder() override;

    // Takes the parts of the device expert, and the name of the resource that a port is.
    virtual void initialize(const tDigDeviceParts&, std::string_view primitiveName, tStatus2&);
    // Hands a record for each port to the task. A port keeps its ID, and a later record replaces the one before.
    void compile(tStatus2&);
    // Withdraws the record of a port that has lost its lines.
    void removeSubdevice(tSubdeviceNode&, tStatus2&);

protected:
    // Makes an empty record of the class that the device needs.
    virtual std::unique_ptr<nKVDGR110::tImmedDigSettings> _createNewSettings(tStatus2&);
    // Completes a record that has its lines. Answers the class name of its supervisor, which this class doesn't know.
    virtual std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const tSubdeviceNode&,
                                                              tStatus2&);
    // Lists the commits of the ports, after what the modules put in front.
    virtual void _setupControlProviderExpert(tStatus2&);

    const tDigDeviceParts* _parts = nullptr;

private:
    void publish(tSubdeviceNode&, tStatus2&);

    std::string_view _primitiveName;
};

// Makes the records of a task's streams, and tells their terminals. The records leave the task with their builder.
class iDigStreamBuilder : public nKVEXS200::iTerminalProviderExpert
{
public:
    using tTerminals = nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>;

    static tClassKey<iDigStreamBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTerminalProviderExpert>(this, key); }

    // Takes the parts of the device expert.
    void initialize(const tDigDeviceParts&, tStatus2&);
    // Hands the records to the task. This comes after the immediate settings builder's compile. It gives missingObject
    // unless initialize() has succeeded.
    void compile(tStatus2&);
    // Tells the streams. It gives missingObject unless initialize() has succeeded.
    void addTerminals(tTerminals&, bool& handled, tStatus2&) final;

protected:
    // Does the work of initialize(). It isn't called under an error.
    virtual void _initialize(const tDigDeviceParts&, tStatus2&) = 0;
    // Does the work of compile(). It isn't called under an error.
    virtual void _compile(tStatus2&) = 0;
    // Does the work of addTerminals(). It isn't called under an error.
    virtual void _addTerminals(tTerminals&, tStatus2&) = 0;

    // False, with an error, unless initialize() has succeeded.
    bool _isReady(tStatus2&) const;

private:
    bool _isInitialized = false;
};

// A builder for tasks without a clock, which read and write the ports whenever the user does.
std::unique_ptr<iDigStreamBuilder> createOnDemandStreamBuilder(tStatus2&);

}

// The two halves of a digital compile. The immediate settings builder hands the task a record for each port; the
// stream builder adds whatever moves the samples, and tells the channel group its stream.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvdgxu/tDigDeviceParts.h"

namespace nKVDGX100
{

class tImmedDigSettingsBuilder : public tObject
{
public:
    static tClassKey<tImmedDigSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    ~tImmedDigSettingsBuilder() override;

    virtual void initialize(const tDigDeviceParts&, std::string_view primitiveName, tStatus2&);
    void compile(tStatus2&);

protected:
    virtual std::unique_ptr<nKVDGR110::tImmedDigSettings> _createNewSettings(tStatus2&);
    // For a record that has its lines. Answers the class name of its supervisor, which this class doesn't know.
    virtual std::string_view _populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings&, const tSubdeviceNode&,
                                                              tStatus2&);
    // Commits the ports, after what the modules put in front.
    virtual void _setupControlProviderExpert(tStatus2&);

    const tDigDeviceParts* _parts = nullptr;

private:
    void publish(tSubdeviceNode&, tStatus2&);

    std::string_view _primitiveName;
};

class iDigStreamBuilder : public nKVEXS200::iTerminalProviderExpert
{
public:
    using tTerminals = nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>;

    static tClassKey<iDigStreamBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTerminalProviderExpert>(this, key); }

    void initialize(const tDigDeviceParts&, tStatus2&);
    // These two give missingObject unless initialize has succeeded. The compile comes after the immediate settings
    // builder's.
    void compile(tStatus2&);
    void addTerminals(tTerminals&, bool& handled, tStatus2&) final;

protected:
    // None of them is called under an error.
    virtual void _initialize(const tDigDeviceParts&, tStatus2&) = 0;
    virtual void _compile(tStatus2&) = 0;
    virtual void _addTerminals(tTerminals&, tStatus2&) = 0;

    // False, with an error, unless initialize has succeeded.
    bool _isReady(tStatus2&) const;

private:
    bool _isInitialized = false;
};

// Reads and writes the ports whenever the user does.
std::unique_ptr<iDigStreamBuilder> createOnDemandStreamBuilder(tStatus2&);

}

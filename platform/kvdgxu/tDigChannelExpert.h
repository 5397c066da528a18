// A digital channel on the device that moves its samples: some lines, which it holds in the device's line tree as long
// as it lasts, and their places in the raw scans.
#pragma once

#include "kvaqxfu/digitalExpressions.h"
#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/lineAttributes.h"
#include "kvaqxfu/streamProviders.h"
#include "kvdgxu/tDigDeviceParts.h"

namespace nKVDGX100
{

// The expert of one digital channel. A device's library may derive from it to add attributes.
class tDigChannelExpert : public nKVEXL200::iChannelExpert,
                          public nKVEXL200::iChannelExpertMultiAttributeAccessor,
                          public nKVEXL200::iAttributeProvider,
                          public nKVEXS200::iOutputProviderExpert,
                          public nKVEXS200::iInputProviderExpert,
                          public nKVEXL200::iAttributeTransaction
{
public:
    using iAttribute = nKVEXL200::iAttribute;
    using tLineNames = std::span<const tCaseInsensitiveWString>;

    // What the channel keeps of each of its lines.
    struct tDigLineInfo : tObject
    {
        static tClassKey<tDigLineInfo> ___classID;
        void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

        tDigLineInfo();

        tLineNode* node = nullptr;
        nKVEXL200::tAttribute<uint32_t> tristate;
        std::unique_ptr<tTristateCommittal> committal;
    };

    static tClassKey<tDigChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tDigChannelExpert();
    ~tDigChannelExpert() override;

    // Makes the channel of the named lines and ports. A line that the task has already is lineCreationRefused.
    virtual void initialize(const tDigDeviceParts&, const tCaseInsensitiveWString& name, tLineNames, tStatus2&);
    // Takes the attributes of the lines over into the line tree.
    virtual void compile(tStatus2&);
    // Marks the attributes as accepted, once all channels have compiled.
    virtual void setCoercedAndMarkVerified(tStatus2&);
    // Tells the stream that the samples come from. This makes the expression anew, from where the lines stand now.
    void setInputPrimitiveID(uint32_t, tStatus2&);
    // Tells the stream that the samples go to. This makes the expression anew, from where the lines stand now.
    void setOutputPrimitiveID(uint32_t, tStatus2&);

    const tCaseInsensitiveWString& getName() const { return _name; }
    // The direction. A channel that was told no type is an input, if its first line can be.
    tDigChannelType getChannelType() const;
    // Whether the user wants the port mapped into memory.
    bool isMemoryMapped() const;

    void setChildChannelExpert(iChannelExpert* child) override { _child = child; }
    // An attribute of the channel as a whole. The tristate attribute gives attributeLivesOnLines.
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

    void queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tAttributes&, tStatus2&) override;
    void queryChannelAttributePtr(uint32_t id, tAttributes&, tStatus2&) override;
    void expandChannelContext(uint32_t id, const tCaseInsensitiveWString& name, tNames&, tStatus2&) override;
    void expandEmptyChannelContext(uint32_t id, tNames&, tStatus2&) override;

    using iAttributeProvider::getAttributePtr;
    // An attribute of the channel, whatever the direction.
    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;

    // Exists for an output channel too, which reads its lines back.
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;
    const nKVEXS200::iOutputExpression* getOutputExpression(bool& changed, tStatus2&) override;
    // The input expression, for a module's channel that has to adjust it.
    nKVEXS200::tInputDigitalDataSpecification& getInputDataSpecification() { return _input; }
    // The output expression, for a module's channel that has to adjust it.
    nKVEXS200::tOutputDigitalDataSpecification& getOutputDataSpecification() { return _output; }

    void beginAttributeTransaction(uint32_t id, tStatus2&) override;
    void endAttributeTransaction(uint32_t id, tStatus2&) override;

protected:
    // Makes what the channel keeps of a line. A derived class may keep more.
    virtual std::unique_ptr<tDigLineInfo> _createLineInfo(tStatus2&);
    // Makes the strategy by which the tristate attribute of a line reaches its port.
    virtual std::unique_ptr<tTristateCommittal> _createTristateCommittal(tLineNode&, tStatus2&);

    // Settles the direction by the channel's type, at the first call after that was set. The type can't be changed
    // then. That call answers false when it is no digital type.
    bool _resolveDirection(tStatus2&);
    // True for an input, and for every channel until its direction is settled.
    bool _mayBeInput() const { return !_isResolved || _direction == tDigChannelType::input; }
    // True for an output, and for every channel until its direction is settled.
    bool _mayBeOutput() const { return !_isResolved || _direction == tDigChannelType::output; }

    const tDigDeviceParts* _parts = nullptr;
    tVector<std::unique_ptr<tDigLineInfo>> _lines;

private:
    void initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade&, iChannelExpert* parent,
                    tStatus2&) override;
    void addLine(uint32_t subdevice, uint32_t number, tStatus2&);
    void installDefaults(tLineNames, tStatus2&);
    // Writes the places of the lines in a stream's scan.
    void describeLines(nKVEXS200::tDigitalDataSpecification&, uint32_t streamID, tStatus2&) const;
    // Whether a name means this line: the channel's name, or the full name of the line or its port.
    bool isNamedBy(const tDigLineInfo&, tWideView name) const;
    std::array<iAttribute*, 5> ownAttributes();

    tCaseInsensitiveWString _name;
    iChannelExpert* _child = nullptr;
    tDigChannelType _direction = tDigChannelType::input;
    bool _isResolved = false;

    nKVEXL200::tAttribute<int32_t> _type;
    nKVEXL200::tAttribute<tVector<tCaseInsensitiveWString>> _physicalNames;
    nKVEXL200::tAttribute<uint32_t> _inputFlag;
    nKVEXL200::tAttribute<uint32_t> _inputIsMapped;
    nKVEXL200::tAttribute<uint32_t> _outputIsMapped;

    nKVEXS200::tInputDigitalDataSpecification _input;
    nKVEXS200::tOutputDigitalDataSpecification _output;
    bool _inputIsNew = false;
    bool _outputIsNew = false;
};

}

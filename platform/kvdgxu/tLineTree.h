// The lines of a task on one device, by port. Nodes keep their addresses until they are removed.
#pragma once

#include "kvdgru/tImmedDigSettings.h"
#include "kvdgxu/tDigDeviceCapabilities.h"

#include <array>

namespace nKVDGX100
{

struct tSubdeviceNode;

struct tLineNode : tObject
{
    static tClassKey<tLineNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    tLineNode(uint32_t itsNumber, tSubdeviceNode& itsSubdevice) : number(itsNumber), subdevice(itsSubdevice) {}

    uint32_t bit() const { return 1u << number; }

    const uint32_t number;
    tSubdeviceNode& subdevice;
    // Of the line that the channel was made on, also after it was moved to another port.
    tCaseInsensitiveWString name;
    bool tristated = false;
};

struct tSubdeviceNode : tDigSubdeviceCaps, tPlatformAllocated
{
    // A sample has room for the whole port, whichever lines are used.
    uint32_t byteCount() const { return (lineCount + 7) / 8; }
    // Null for a port without lines.
    const tLineNode* firstLine() const;

    uint32_t lineMask = 0;
    std::array<std::unique_ptr<tLineNode>, mostLinesOfPort> lines; // by number
    // Where the port begins in a raw scan. Line n is n bits further on.
    uint32_t streamByteOffset = 0;

    // The record by which the port is read and written on demand, once it is compiled.
    uint32_t immediateID = noRuntimePrimitiveID;
    std::unique_ptr<nKVDGR110::tImmedDigSettings> immediateSettings;
};

struct tDeviceNode : tObject
{
    static tClassKey<tDeviceNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    uint32_t sampleBytes = 0; // of all ports together
};

class tLineTree : public tPlatformAllocated
{
public:
    virtual ~tLineTree() = default;

    void initialize(const tDigDeviceCapabilities&, tStatus2&);
    tDeviceNode& getDeviceNodeRef() const { return *_device; }

    // Ascending. Whoever inserts or removes ports on the way goes by subdeviceFrom.
    std::span<const std::unique_ptr<tSubdeviceNode>> subdevices() const { return _subdevices; }
    // The first with this number or a higher one. These three answer null when there is none.
    tSubdeviceNode* subdeviceFrom(uint32_t number) const;
    tSubdeviceNode* find(uint32_t subdevice) const;
    tLineNode* find(uint32_t subdevice, uint32_t line) const;

    // By port and number, until the status holds an error.
    template <class Visit> void forEachLine(const tStatus2& status, Visit visit) const
    {
        for (const std::unique_ptr<tSubdeviceNode>& subdevice : _subdevices)
            for (const std::unique_ptr<tLineNode>& line : subdevice->lines)
                if (line && !status.isError()) visit(*line);
    }

    // A line that the device doesn't have is physicalChannelNotFound.
    tLineNode* findOrInsert(uint32_t subdevice, uint32_t line, tStatus2&);
    // Its port stays until removeUnusedSubdevices.
    void removeLine(const tLineNode&);
    void removeUnusedSubdevices();

    // Puts the ports side by side in a raw scan.
    void layOutStream();

protected:
    virtual std::unique_ptr<tDeviceNode> _createDeviceNode(tStatus2&);
    virtual std::unique_ptr<tLineNode> _createLineNode(uint32_t number, tSubdeviceNode&, tStatus2&);

private:
    const tDigDeviceCapabilities* _capabilities = nullptr;
    std::unique_ptr<tDeviceNode> _device;
    tVector<std::unique_ptr<tSubdeviceNode>> _subdevices;
};

}

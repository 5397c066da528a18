// The lines of a task on one device, by port. Nodes keep their addresses until they are removed.
#pragma once

#include "kvdgru/tImmedDigSettings.h"
#include "kvdgxu/tDigDeviceCapabilities.h"

#include <array>

namespace nKVDGX100
{

struct tSubdeviceNode;

// A line that the task uses.
struct tLineNode : tObject
{
    static tClassKey<tLineNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    tLineNode(uint32_t itsNumber, tSubdeviceNode& itsSubdevice) : number(itsNumber), subdevice(itsSubdevice) {}

    // The line in a set of lines of its port.
    uint32_t bit() const { return 1u << number; }

    const uint32_t number;
    tSubdeviceNode& subdevice;
    // The name of the line that the channel was made on, also after it was moved to another port.
    tCaseInsensitiveWString name;
    // Whether the line is switched off, so that something else can drive it.
    bool tristated = false;
};

// A port with lines that the task uses.
struct tSubdeviceNode : tDigSubdeviceCaps, tPlatformAllocated
{
    // The bytes of the port in a sample, which has room for all of it, whichever lines are used.
    uint32_t byteCount() const { return (lineCount + 7) / 8; }
    // The lowest line in use. Null for a port without lines.
    const tLineNode* firstLine() const;

    // The set of lines in use.
    uint32_t lineMask = 0;
    // The lines by their numbers. Null for those that aren't in use.
    std::array<std::unique_ptr<tLineNode>, mostLinesOfPort> lines;
    // Where the port begins in a raw scan. Line n is n bits further on.
    uint32_t streamByteOffset = 0;

    // The ID of immediateSettings, once the port is compiled.
    uint32_t immediateID = noRuntimePrimitiveID;
    // The record by which the port is read and written on demand.
    std::unique_ptr<nKVDGR110::tImmedDigSettings> immediateSettings;
};

// What the tree keeps of the device as a whole. A device's library derives from it to keep more.
struct tDeviceNode : tObject
{
    static tClassKey<tDeviceNode> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The bytes of a raw scan with all ports.
    uint32_t sampleBytes = 0;
};

// The channels of a task find their lines here, and the builders their ports.
class tLineTree : public tPlatformAllocated
{
public:
    virtual ~tLineTree() = default;

    void initialize(const tDigDeviceCapabilities&, tStatus2&);
    tDeviceNode& getDeviceNodeRef() const { return *_device; }

    // The ports in ascending order. Whoever inserts or removes ports on the way goes by subdeviceFrom().
    std::span<const std::unique_ptr<tSubdeviceNode>> subdevices() const { return _subdevices; }
    // The first port with this number or a higher one. Null when there is none.
    tSubdeviceNode* subdeviceFrom(uint32_t number) const;
    // The port with this number. Null when the task uses none of its lines.
    tSubdeviceNode* find(uint32_t subdevice) const;
    // The line with this number. Null when the task doesn't use it.
    tLineNode* find(uint32_t subdevice, uint32_t line) const;

    // Visits the lines by port and number, until the status holds an error.
    template <class Visit> void forEachLine(const tStatus2& status, Visit visit) const
    {
        for (const std::unique_ptr<tSubdeviceNode>& subdevice : _subdevices)
            for (const std::unique_ptr<tLineNode>& line : subdevice->lines)
                if (line && !status.isError()) visit(*line);
    }

    // Finds a line, and adds it if need be. One that the device doesn't have is physicalChannelNotFound.
    tLineNode* findOrInsert(uint32_t subdevice, uint32_t line, tStatus2&);
    // Removes a line. Its port stays until removeUnusedSubdevices().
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

// What libkvmrxu.so exports to configuration and manufacturing utilities, which use a chassis outside any task. A
// utility, in C11 or C++, needs this header and the one that it includes, and finds the functions by their plain names.
//
// A code is 0 for success, positive for a warning and negative for an error. A function that is handed an error does
// nothing and leaves it; a warning stays unless an error replaces it. A null pointer that is needed gives -50004.
// All functions may be called from any thread.
#pragma once

#include "kvkiwano/plainStatusRecord.h"

#include <stdbool.h>
#include <uchar.h>

// The identity of a device, as the configuration store gives it.
typedef struct tPlainGUID
{
    uint8_t bytes[16];
} tPlainGUID;

// A text in its caller's storage. One that is only read needs no terminator.
typedef struct tPlainText
{
    char* begin;
    char* end;
    bool allocationFailed; // Such a text is refused with -50352.
    char* endOfStorage;
} tPlainText;

typedef struct tPlainWideText
{
    char16_t* begin;
    char16_t* end;
    bool allocationFailed;
    char16_t* endOfStorage;
} tPlainWideText;

typedef struct tTerminalCallback tTerminalCallback;

// Laid out as the table of virtual functions of the callback.
typedef struct tTerminalCallbackOperations
{
    void (*neverCalled)(void);
    // The name is only lent. An error in the record ends the query. Until that ends, no other thread can change the
    // configuration store: so don't wait here for one that starts a driver, connects or resets a network chassis, or
    // writes an EEPROM.
    void (*takeTerminal)(tTerminalCallback* self, const tPlainWideText* name, tPlainStatus*);
} tTerminalCallbackOperations;

struct tTerminalCallback
{
    const tTerminalCallbackOperations* operations;
};

// source/package/exports.map names each function once more.
#pragma GCC visibility push(default)
#ifdef __cplusplus
extern "C"
{
#endif

    // A routing session connects terminals. Its routes exist from commit to uncommit, and can be added and removed only
    // outside of that. Sessions that are still open when the library is unloaded are destroyed.

    // 0 after an error.
    uint32_t createRoutingSession(tPlainStatus*);
    // Takes its routes down. Waits for a call that another thread is making on the session.
    void destroyRoutingSession(uint32_t session, tPlainStatus*);
    // Between full names, such as "/rack/PFI0". The modifier 2 inverts the signal. `route` gets what removeRoute takes.
    void addRoute(uint32_t session, const tPlainWideText* source, const tPlainWideText* destination,
                  uint32_t signalModifiers, uint32_t* route, tPlainStatus*);
    // Between the names that two devices have for their own terminals, such as "PFI0".
    void addRouteWithGUID(uint32_t session, const tPlainGUID* sourceDevice, const tPlainText* source,
                          const tPlainGUID* destinationDevice, const tPlainText* destination, uint32_t signalModifiers,
                          uint32_t* route, tPlainStatus*);
    void removeRoute(uint32_t session, uint32_t route, tPlainStatus*);
    // Makes all routes or none.
    void commit(uint32_t session, tPlainStatus*);
    void uncommit(uint32_t session, tPlainStatus*);
    // Hands over the terminals of every device of this computer, and passes over a device that can't be asked. The
    // selector goes to the framework's routing library, which alone knows what each number selects.
    void queryRTETerminals(uint32_t selector, tTerminalCallback*, tPlainStatus*);

    // Only a network chassis can need one, and one that doesn't answer needs none.
    void doesDeviceNeedReset(const tPlainGUID* device, uint32_t* needsReset, tPlainStatus*);
    void deviceReset(const tPlainGUID* device, tPlainStatus*);
    // In 16-bit characters, without a terminator. 0 after an error.
    void getDeviceNameSize(const tPlainGUID* device, uint32_t* length, tPlainStatus*);
    // The storage has to hold the name and a terminator, or it stays untouched and the code is -229862.
    void getDeviceNameByGUID(const tPlainGUID* device, tPlainWideText* name, tPlainStatus*);

    // These four pass on to the kernel driver what they get. It alone knows what image parameter, header and payload
    // mean. The code is read and written, unless its pointer is null.
    void downloadFlash(const char* device, int32_t imageParameter, const uint8_t* image, uint32_t size, int32_t* code);
    void forceFirmwareUpdate(const char* device, int32_t* code);
    void forceBootstrapUpdate(const char* device, int32_t* code);
    // A message to a module. The reply may be null.
    void sendTandemMessage(const char* device, uint8_t headerByte, uint16_t headerWord1, uint16_t headerWord2,
                           uint16_t headerWord3, uint16_t payloadSize, uint16_t replySize, const uint8_t* payload,
                           uint8_t* reply, int32_t* code);

    // The EEPROM of a module, for manufacturing. Each answers its code; an address beyond the EEPROM is -50013.

    // Leaves checksums and the store's copy of the EEPROM as they are.
    int32_t writeEEPROM(const char* module, uint32_t address, uint8_t value);
    // This brings checksums and the store's copy up to date. Bytes that don't all fit aren't written at all. Any other
    // failure ends the writing where it is.
    int32_t writeEEPROM_MultiByte(const char* module, uint32_t address, const uint8_t* data, uint32_t count);
    // Writes one byte, and brings checksums and the store's copy up to date. It also tells of a failure to end the
    // access.
    int32_t setEEPROM(const char* module, uint32_t address, const uint8_t* value);
    int32_t readEEPROM(const char* module, uint32_t address, uint8_t* value);
    int32_t readEEPROM_MultiByte(const char* module, uint32_t address, uint8_t* data, uint32_t count);

#ifdef __cplusplus
}
#endif
#pragma GCC visibility pop

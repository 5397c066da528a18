// Keeps a library loaded. Its classes are registered as long as it is, and its objects must be gone before it.
#pragma once

#include <string>

// A loaded library.
class tPlugIn
{
public:
    explicit tPlugIn(const char* path);
    ~tPlugIn();
    tPlugIn(const tPlugIn&) = delete;
    tPlugIn& operator=(const tPlugIn&) = delete;

    bool isLoaded() const { return _handle != nullptr; }
    // The system's words on why the library isn't loaded.
    const std::string& failure() const { return _failure; }
    // The address of an exported symbol. Null for one that the library doesn't export.
    void* findExport(const char* symbol) const;

    // Whether the library is loaded, whoever has done that.
    static bool isInProcess(const char* path);
    // The file that a piece of code or static data came from. Null when that can't be told.
    static const char* fileOf(const void* address);

private:
    void* _handle;
    std::string _failure;
};

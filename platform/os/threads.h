// Threads, and the event by which one is woken.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/memory.h"

#include <chrono>
#include <memory>
#include <pthread.h>

// A signal ends one wait: the present one, or the next.
class tEvent : public tPlatformAllocated
{
public:
    // Null after an error.
    static std::unique_ptr<tEvent> open(tStatus2&);

    // False when the time has run out first. That is the time of the clock in use, so a simulation decides when.
    bool wait(std::chrono::nanoseconds timeout);
    void signal();

private:
    tEvent() = default;

    bool _isSignalled = false;
};

class iThread
{
public:
    virtual void run() = 0;

protected:
    ~iThread() = default;
};

class tThreadController : public tPlatformAllocated
{
public:
    // Calls run on a new thread. Null after an error.
    static std::unique_ptr<tThreadController> create(iThread&, tStatus2&);

    tThreadController(const tThreadController&) = delete;
    tThreadController& operator=(const tThreadController&) = delete;
    // Waits for the thread's end.
    ~tThreadController();

private:
    tThreadController() = default;

    pthread_t _thread{};
    bool _isStarted = false;
};

// Threads, and the event by which one is woken. They report a lack of memory or threads, which the standard's would
// throw.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/memory.h"

#include <chrono>
#include <memory>
#include <pthread.h>

// A signal from one thread to another. It ends one wait: the present one, or the next.
class tEvent : public tPlatformAllocated
{
public:
    // Makes an event. Null after an error.
    static std::unique_ptr<tEvent> open(tStatus2&);

    // Waits for the signal. False when the time has run out first. That is the time of the clock in use, so a
    // simulation decides when.
    bool wait(std::chrono::nanoseconds timeout);
    void signal();

private:
    tEvent() = default;

    bool _isSignalled = false;
};

// The work of a thread.
class iThread
{
public:
    virtual void run() = 0;

protected:
    ~iThread() = default;
};

// Keeps a thread, and waits for its end.
class tThreadController : public tPlatformAllocated
{
public:
    // Calls run() on a new thread. The work has to outlive the controller. Null after an error.
    static std::unique_ptr<tThreadController> create(iThread&, tStatus2&);

    tThreadController(const tThreadController&) = delete;
    tThreadController& operator=(const tThreadController&) = delete;
    // Waits until run() has returned. Whoever ends the controller has to have told the work to finish.
    ~tThreadController();

private:
    tThreadController() = default;

    pthread_t _thread{};
    bool _isStarted = false;
};

#include "os/threads.h"

#include "kvdiagu/tReport.h"
#include "os/iClock.h"

#include <condition_variable>
#include <mutex>

namespace
{

// One for all events: they are few, and a jump of the clock concerns each of them.
struct tWaitingRoom
{
    std::mutex lock;
    std::condition_variable news;
};

tWaitingRoom& waitingRoom()
{
    static tWaitingRoom room;
    return room;
}

}

void clockHasJumped()
{
    const std::scoped_lock guard(waitingRoom().lock);
    waitingRoom().news.notify_all();
}

std::unique_ptr<tEvent> tEvent::open(tStatus2& status)
{
    return status.isError() ? nullptr : takeNew(new tEvent, status);
}

// Looks at the clock again whenever anything has happened, since a simulated one doesn't go by itself.
bool tEvent::wait(std::chrono::nanoseconds timeout)
{
    const iClock& clock = clockInUse();
    const auto deadline = clock.counter() + timeout;
    std::unique_lock guard(waitingRoom().lock);
    while (!_isSignalled)
    {
        const auto left = deadline - clock.counter();
        if (left.count() <= 0) return false;
        waitingRoom().news.wait_for(guard, left);
    }
    _isSignalled = false;
    return true;
}

void tEvent::signal()
{
    const std::scoped_lock guard(waitingRoom().lock);
    _isSignalled = true;
    waitingRoom().news.notify_all();
}

std::unique_ptr<tThreadController> tThreadController::create(iThread& work, tStatus2& status)
{
    auto controller = status.isError() ? nullptr : takeNew(new tThreadController, status);
    if (!controller) return nullptr;
    const auto run = [](void* thread) -> void* {
        static_cast<iThread*>(thread)->run();
        return nullptr;
    };
    controller->_isStarted = pthread_create(&controller->_thread, nullptr, run, &work) == 0;
    if (controller->_isStarted) return controller;
    report(status, statuses::outOfMemory);
    return nullptr;
}

tThreadController::~tThreadController()
{
    if (_isStarted) pthread_join(_thread, nullptr);
}

// A thread with a slot for one job, so that a frame is drawn while the next one is emulated.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>

namespace ivra {

class Worker {
public:
    Worker();
    ~Worker();  // after the job under way
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    // Both wait for the job before, and throw what it has thrown. Only the owner calls them, never a job.
    void post(std::function<void()> job);
    void wait_idle();

    bool busy() const { return busy_; }

private:
    void run();

    // Guards all below. The owner reads `busy_`, and `thrown_` of an idle thread, without it.
    std::mutex lock_;
    std::condition_variable wake_;
    std::condition_variable idle_;
    std::function<void()> job_;
    std::exception_ptr thrown_;
    std::atomic<bool> busy_ = false;
    bool stopping_ = false;
    std::thread thread_;
};

// How many of them may paint a machine's pictures beside its main thread.
uint32_t painting_threads_here();

}  // namespace ivra

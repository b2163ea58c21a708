// A thread that runs one job at a time. For example, it draws a frame while the main thread emulates the next
// frame.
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
    ~Worker();  // waits for the current job
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    // post() and wait_idle() first wait until the previous job has ended. If that job threw an exception,
    // they throw the same exception again. Only the owner may call these functions, never a job.
    void post(std::function<void()> job);
    void wait_idle();

    bool busy() const { return busy_; }

private:
    void run();

    std::mutex lock_;  // guards `busy_` and `stopping_`
    std::condition_variable wake_;
    std::condition_variable idle_;
    // `job_` and `thrown_` need no lock. While `busy_` is true, only the worker's thread uses them. While
    // `busy_` is false, only the owner does.
    std::function<void()> job_;
    std::exception_ptr thrown_;
    std::atomic<bool> busy_ = false;  // the owner may read this without the lock
    bool stopping_ = false;
    std::thread thread_;
};

// How many threads may draw pictures while the main thread emulates the board. This depends on the number of
// processor cores.
uint32_t painting_threads_here();

}  // namespace ivra

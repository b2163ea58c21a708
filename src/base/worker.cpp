/*
 * Runs one job at a time on its own thread. post() waits for the previous job and sets busy_, and
 * run() clears it when the job is done. A job's exception waits in thrown_ until the next
 * wait_idle().
 */
#include "base/worker.h"

#include <utility>

namespace ivra {

Worker::Worker() : thread_([this] { run(); }) {}

Worker::~Worker() {
    wait_idle();
    {
        const std::lock_guard hold(lock_);
        stopping_ = true;
    }
    wake_.notify_one();
    thread_.join();
}

void Worker::post(std::function<void()> job) {
    wait_idle();
    {
        const std::lock_guard hold(lock_);
        job_ = std::move(job);
        busy_ = true;
    }
    wake_.notify_one();
}

void Worker::wait_idle() {
    if (busy_) {
        std::unique_lock hold(lock_);
        idle_.wait(hold, [this] { return !busy_; });
    }
    // Empties thrown_ first, so that each exception is thrown only once.
    if (thrown_) std::rethrow_exception(std::exchange(thrown_, nullptr));
}

void Worker::run() {
    std::unique_lock hold(lock_);
    while (true) {
        wake_.wait(hold, [this] { return busy_ || stopping_; });
        if (!busy_) return;
        // The job runs without the lock, so wait_idle() can take it and sleep meanwhile.
        hold.unlock();
        try {
            std::exchange(job_, nullptr)();  // the job is destroyed before wait_idle() returns
        } catch (...) {
            thrown_ = std::current_exception();
        }
        hold.lock();
        busy_ = false;
        idle_.notify_all();
    }
}

uint32_t painting_threads_here() {
    return std::thread::hardware_concurrency() < 4 ? 1 : 2;
}

}  // namespace ivra

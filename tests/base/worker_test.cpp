/*
 * Checks the order of a Worker's jobs, when it counts as idle, and how a job's exception reaches
 * the thread that posts or waits.
 */
#include "base/worker.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>
#include <numeric>
#include <vector>

namespace ivra {
namespace {

TEST(Worker, RunsEveryJobInOrder) {
    std::vector<int> done;
    std::vector<int> expected(5000);
    std::iota(expected.begin(), expected.end(), 0);
    {
        // The block's end destroys the worker, which must finish all waiting jobs before done is
        // read.
        Worker worker;
        worker.wait_idle();
        for (const int job : expected) worker.post([&done, job] { done.push_back(job); });
    }
    EXPECT_EQ(done, expected);
}

TEST(Worker, IsIdleOnlyWhenTheJobAndWhatItHoldsAreGone) {
    Worker worker;
    std::promise<void> go_on;
    std::weak_ptr<int> held;
    {
        auto scene = std::make_shared<int>(1);
        held = scene;
        // The job blocks until the promise is set, so the worker is surely busy below. Its copy of
        // scene is then the last owner.
        worker.post([scene, &go_on] { go_on.get_future().wait(); });
    }
    EXPECT_TRUE(worker.busy());
    EXPECT_FALSE(held.expired());
    go_on.set_value();
    worker.wait_idle();
    EXPECT_FALSE(worker.busy());
    EXPECT_TRUE(held.expired());
}

TEST(Worker, HandsOverWhatAJobThrows) {
    Worker worker;
    worker.post([] { throw 1; });
    // The exception of the first job comes out of the next post.
    EXPECT_THROW(worker.post([] {}), int);
    worker.post([] { throw 2; });
    EXPECT_THROW(worker.wait_idle(), int);
    bool done = false;
    worker.post([&] { done = true; });  // the exception is not thrown again
    worker.wait_idle();
    EXPECT_TRUE(done);
}

}  // namespace
}  // namespace ivra

/*
 * Runs threads that can delete themselves and checks when that happens. A worker notes its
 * progress in a Witness that outlives it, since the thread object may be gone by the time the test
 * looks.
 */
#include "core/objects/PKThread.h"

#include "support/waitUntil.h"

#include <gtest/gtest.h>

namespace {

struct Witness {
    std::atomic<bool> entered { false };
    std::atomic<bool> returned { false };
    std::atomic<int> deleted { 0 };
};

// Works until it is asked to quit.
class Worker : public PKThread {
public:
    explicit Worker(Witness& witness)
        : PKThread("worker")
        , _witness(witness)
    {
    }
    ~Worker() override
    {
        // The flags differ only while the body runs, so this catches a deletion that comes too
        // early.
        EXPECT_EQ(_witness.entered, _witness.returned);
        ++_witness.deleted;
    }
    void run() override
    {
        _witness.entered = true;
        while (!shouldQuit())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        _witness.returned = true;
    }

private:
    Witness& _witness;
};

TEST(Thread, QuitAndDeleteDeletesOnceWhateverTheStateAndNeverUnderTheBody)
{
    Witness unstarted, running, finished;
    (new Worker(unstarted))->quitAndDelete();
    // Without a running body the deletion is done when the call returns, here and for the finished
    // thread; a running one is deleted later, so the test has to wait for it.
    EXPECT_EQ(unstarted.deleted, 1);

    auto* thread = new Worker(running);
    thread->start();
    ASSERT_TRUE(waitUntil([&] { return running.entered.load(); }));
    thread->quitAndDelete();
    EXPECT_TRUE(waitUntil([&] { return running.deleted == 1; }));

    thread = new Worker(finished);
    thread->start();
    thread->quitAndWait();
    EXPECT_TRUE(thread->isFinished());
    // Waiting for the end leaves the object to its owner.
    EXPECT_EQ(finished.deleted, 0);
    thread->quitAndDelete();
    EXPECT_EQ(finished.deleted, 1);
}

TEST(Thread, ABodyThatThrowsIsFinished)
{
    class Failing : public PKThread {
        // An exception that left a thread's function would end the program, so the thread class
        // has to catch it.
        void run() override { throw std::runtime_error("no more paper"); }
    };
    Failing thread;
    thread.start();
    thread.wait();
    EXPECT_TRUE(thread.isFinished());
    thread.requestQuit();
    // A request that comes after the end is not remembered.
    EXPECT_FALSE(thread.shouldQuit());
}

TEST(Thread, WithoutANameItIsCalledAfterItsIdentifier)
{
    const PKThread thread, other;
    EXPECT_EQ(thread.name(), thread.identifier().substr(0, 8));
    EXPECT_EQ(thread.name().size(), 8u);
    EXPECT_NE(thread.identifier(), other.identifier());
}

} // namespace

/*
 * Exercises a shared and exclusive lock that threads may enter again, from several threads at
 * once. The test's own thread usually holds a lock while others, each wrapped in an Attempt, try
 * to get through; then it lets go and expects them to finish. A waiting writer goes before readers
 * that come later, but not before those already inside. The last part needs ThreadSanitizer and
 * checks what the mutex tells it about lock order and destruction.
 */
#include "core/objects/PAMutex.h"

#include <gtest/gtest.h>

#include <deque>
#include <future>
#include <latch>
#include <optional>

using namespace std::chrono_literals;

namespace {

// Runs on a thread of its own and tells whether it got through.
struct Attempt {
    // Asking for launch::async starts a thread at once, and such a future waits for its body when
    // destroyed. Bodies may thus refer to locals of the test, provided the Attempt is declared
    // after them.
    template <class Body>
    explicit Attempt(Body body)
        : result(std::async(std::launch::async, std::move(body)))
    {
    }
    // True also for a thread that has not got going yet, so a slow machine cannot make this check
    // fail wrongly. The long limit of ends() serves the same purpose and costs nothing when the
    // body finishes early.
    bool waits() const { return result.wait_for(50ms) == std::future_status::timeout; }
    bool ends() const { return result.wait_for(10s) == std::future_status::ready; }
    std::future<void> result;
};

TEST(Mutex, AWaitingWriterKeepsNewReadersOutAndLetsPresentOnesEnterAgain)
{
    // More locks at once than a thread usually holds.
    std::deque<PAMutex> others(100);
    // Declared after the mutexes so that the locks go first: a mutex waits in its destructor for
    // its readers. A deque can grow without moving the locks it holds.
    std::deque<PKSharedLock> held;
    for (auto& other : others)
        held.emplace_back("test", &other);

    PAMutex mutex;
    // Kept behind a pointer so that it can be released in the middle of the test.
    auto first = std::make_unique<PKSharedLock>("test", &mutex);
    Attempt secondReader([&] { PKSharedLock lock("test", &mutex); });
    EXPECT_TRUE(secondReader.ends());

    Attempt writer([&] { PKUniqueLock lock("test", &mutex); });
    EXPECT_TRUE(writer.waits());
    Attempt newReader([&] { PKSharedLock lock("test", &mutex); });
    EXPECT_TRUE(newReader.waits());
    {
        // This thread is already a reader. If it had to queue here, it would wait for the writer
        // and the writer for it, forever.
        PKSharedLock again("test", &mutex);
    }

    first.reset();
    EXPECT_TRUE(writer.ends());
    EXPECT_TRUE(newReader.ends());
}

TEST(Mutex, WhoHasLetGoQueuesBehindAWaitingWriterAsAnyoneElse)
{
    PAMutex mutex;
    auto first = std::make_unique<PKSharedLock>("test", &mutex);
    // The latches fix the order: the second reader gives up its lock, the writer is seen waiting,
    // and only then does the reader ask again. Having held the lock before must not count as
    // holding it.
    std::latch hasLetGo(1), writerWaits(1);
    Attempt secondReader([&] {
        {
            PKSharedLock lock("test", &mutex);
        }
        hasLetGo.count_down();
        writerWaits.wait();
        PKSharedLock lock("test", &mutex);
    });
    hasLetGo.wait();
    Attempt writer([&] { PKUniqueLock lock("test", &mutex); });
    EXPECT_TRUE(writer.waits());
    writerWaits.count_down();
    EXPECT_TRUE(secondReader.waits());

    first.reset();
    EXPECT_TRUE(writer.ends());
    EXPECT_TRUE(secondReader.ends());
}

// The writers leave no gap between their writes, and the window reads all the time.
TEST(Mutex, TheWindowAndWritersTakeTurns)
{
    constexpr int mostWrites = 200;
    PAMutex mutex;
    // Atomic because the loops test it without the lock. A writer may pass the test just before
    // the other makes the last write, so the total can go slightly over the limit.
    std::atomic<int> writes { 0 };
    const auto write = [&] {
        while (writes < mostWrites) {
            PKUniqueLock lock("test", &mutex);
            std::this_thread::sleep_for(1ms);
            ++writes;
        }
    };
    const Attempt writers[] { Attempt(write), Attempt(write) };
    int reads = 0;
    while (writes < mostWrites) {
        PKSharedLock lock("test", &mutex);
        std::this_thread::sleep_for(1ms);
        ++reads;
    }
    // One read after each write would give about 200. The bounds of 50 and 600 leave room for
    // scheduling but fail if either side starves the other.
    EXPECT_GT(reads, mostWrites / 4);
    EXPECT_LT(reads, mostWrites * 3);
}

TEST(Mutex, AThousandWritersMayWait)
{
    constexpr int count = 1000;
    PAMutex mutex;
    // A plain int on purpose: only the exclusive lock protects it, so two writers inside together
    // could lose a count.
    int writes = 0;
    std::atomic<int> begun { 0 };
    std::deque<Attempt> writers;
    {
        PKUniqueLock lock("test", &mutex);
        while (writers.size() < count)
            writers.emplace_back([&] {
                ++begun;
                PKUniqueLock own("test", &mutex);
                ++writes;
            });
        // All threads must have started before the lock is released, or they would not queue up
        // together.
        while (begun < count)
            std::this_thread::yield();
        EXPECT_TRUE(writers.back().waits());
    }
    for (const Attempt& writer : writers)
        ASSERT_TRUE(writer.ends());
    EXPECT_EQ(writes, count);
}

TEST(Mutex, TheExclusiveHolderEntersAgainInEitherMode)
{
    PAMutex mutex;
    auto outer = std::make_unique<PKUniqueLock>("test", &mutex);
    {
        PKUniqueLock again("test", &mutex);
    }
    {
        PKSharedLock shared("test", &mutex);
    }
    // Leaving the inner locks must not end the outer one, so a reader still has to wait.
    Attempt reader([&] { PKSharedLock lock("test", &mutex); });
    EXPECT_TRUE(reader.waits());
    outer.reset();
    EXPECT_TRUE(reader.ends());
}

TEST(Mutex, DestructionWaitsForReaders)
{
    auto mutex = std::make_unique<PAMutex>();
    // The other thread changes the pointer in reset(), so this one must reach the mutex without
    // reading the pointer.
    PAMutex& held = *mutex;
    held.lockShared("test");
    Attempt destruction([&] { mutex.reset(); });
    EXPECT_TRUE(destruction.waits());
    held.unlock("test");
    EXPECT_TRUE(destruction.ends());
}

TEST(Mutex, ManyReadersAndWritersSeeWholeStates)
{
    PAMutex mutex;
    int first = 0, second = 0;
    std::atomic<int> torn { 0 };
    {
        // The block ends by waiting for all threads, so the plain counters can be read afterwards
        // without a lock.
        std::deque<Attempt> threads;
        for (int thread = 0; thread < 4; ++thread) {
            threads.emplace_back([&] {
                for (int i = 0; i < 20000; ++i) {
                    // Each thread writes in 2,500 of its 20,000 rounds, which makes 10,000 for the
                    // four.
                    if (i % 8 == 0) {
                        PKUniqueLock lock("test", &mutex);
                        ++first;
                        ++second;
                    } else {
                        PKSharedLock lock("test", &mutex);
                        PKSharedLock again("test", &mutex);
                        torn += first != second;
                    }
                }
            });
        }
    }
    EXPECT_EQ(first, 10000);
    EXPECT_EQ(torn, 0);
}

#ifdef __SANITIZE_THREAD__

void takeBoth(PAMutex& outer, PAMutex& inner)
{
    PKUniqueLock outerLock("test", &outer);
    PKSharedLock innerLock("test", &inner);
}

TEST(MutexDeathTest, TheSanitizerReportsTwoThatAreTakenInBothOrders)
{
    // It no longer watches a process that was forked while several threads ran.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto takeInBothOrders = [] {
        // One thread takes both orders in turn, so nothing blocks; the sanitizer warns of the
        // order alone and replaces the exit code 0 by its own 66.
        PAMutex first("first"), second("second");
        takeBoth(first, second);
        takeBoth(second, first);
        std::exit(0);
    };
    EXPECT_EXIT(takeInBothOrders(), testing::ExitedWithCode(66), "lock-order-inversion");
}

// A report would end the test.
TEST(Mutex, TheSanitizerReportsNoOrderThatCannotBlock)
{
    PAMutex first("first"), second("second"), third("third");
    {
        PKSharedLock firstLock("test", &first);
        PKSharedLock secondLock("test", &second);
        // Entering again while second is held looks like the order second, first, but cannot
        // block. If it were recorded, the calls below, which lead from first through third to
        // second, would close a circle.
        PKSharedLock firstAgain("test", &first);
    }
    takeBoth(first, third);
    takeBoth(third, second);

    std::optional<PAMutex> mutex(std::in_place, "old");
    takeBoth(*mutex, first);
    // The optional rebuilds the mutex in the same place. The opposite order below is harmless only
    // if the sanitizer forgot the old one on destruction.
    mutex.emplace("new, at the same address");
    takeBoth(first, *mutex);
}

// Only the mutex itself puts the reader before the destruction.
TEST(Mutex, TheSanitizerSeesThatDestructionFollowsTheReaders)
{
    std::optional<PAMutex> mutex(std::in_place, "test");
    std::atomic<bool> hasRead { false };
    // The address is taken here, so that the thread never touches the optional that is reset
    // below.
    Attempt reader([&, held = &*mutex] {
        {
            PKSharedLock lock("test", held);
        }
        // Release and acquire would order the two threads by themselves and hide a mutex that
        // fails to do so.
        hasRead.store(true, std::memory_order_relaxed);
    });
    while (!hasRead.load(std::memory_order_relaxed))
        std::this_thread::yield();
    mutex.reset();
}

#endif

} // namespace

// A disk that does not answer holds up nothing but its own files.
#include <future>
#include <thread>

#include "app/core/diskthreads.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "tests/app/filelist/files.h"
#include "tests/app/support/hold.h"

namespace {

// Each test holds one file so that reading it blocks, and then checks that the list goes on
// without it.
class Stuck : public Files {
protected:
    void SetUp() override
    {
        m_settings.sort = ItemViewSettings::Unsorted;
        for (const char* const name : {"a.jpg", "b.jpg", "dead/c.jpg", "dead/descript.ion"})
            write(name, makeJpeg({}));
        // A trial hold, released at the end of the condition. Without leases nothing would block
        // and the tests would prove nothing.
        if (!Hold(path("a.jpg")).isHeld())
            GTEST_SKIP() << "no leases on this file system";
    }

    void TearDown() override
    {
        MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly = false;
        // The list goes first, then the threads it left behind get time to finish. The holds are
        // local to the tests and already released by now, so no thread should still be blocked.
        m_model.reset();
        EXPECT_TRUE(waitForDiskThreads(std::chrono::seconds(20)));
    }

    std::unique_ptr<ItemModel> m_model = std::make_unique<ItemModel>(nullptr, &m_settings);
};

TEST_F(Stuck, FileLetsTheOthersLoadAndTheListEnd)
{
    const Hold hold(path("a.jpg"));
    add(*m_model, "a.jpg b.jpg");
    m_model->setUseThread(true, 0);
    wait([&] { return hold.isAwaited(); });
    // Each round stops the loader and starts it again while a.jpg is still held. Were the blocked
    // thread waited for or used again, b.jpg would not load.
    for (int i = 0; i < 10; ++i) {
        m_model->stopThread(true);
        m_model->rebuildThumbnails({1});
        ASSERT_TRUE(wait([&] { return m_model->itemAt(1)->isOk(); })) << i;
    }
    m_model.reset();
    // With no time to wait the answer is false: the reader of a.jpg is still blocked, although the
    // list is gone.
    EXPECT_FALSE(waitForDiskThreads({}));
}

TEST(DiskThreads, HoldUpTheEndOnlyForChanges)
{
    bool isChanged = false;
    const auto change = [&] {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        isChanged = true;
    };
    // The work refers to local variables and sleeps for a second. This holds only because ending
    // waits for threads that change something.
    startDiskThread(change, DiskWork::Changes);
    EXPECT_TRUE(endDiskThreads());
    EXPECT_TRUE(isChanged);

    std::promise<void> disk;
    // This thread only reads, so ending must give up on it soon. The future is shared because the
    // stored function has to be copyable.
    startDiskThread([answer = disk.get_future().share()] { answer.wait(); });
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(endDiskThreads());
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
    // Lets the thread go, so that it does not run on into the next test.
    disk.set_value();
    EXPECT_TRUE(waitForDiskThreads(std::chrono::seconds(20)));
}

TEST_F(Stuck, FolderLetsTheListBeginAnew)
{
    const Hold hold(path("dead/descript.ion"));
    m_model->addFileList({path("a.jpg"), path("dead")});
    wait([&] { return hold.isAwaited() && m_model->count() == 1; });
    // The held folder keeps the adding from coming to an end, so this gives up and returns false.
    // After the clearing, nothing from that folder may turn up in the new list.
    EXPECT_FALSE(m_model->finishAdding(1));
    m_model->clear();
    m_model->addFileList({path("b.jpg")});
    wait([&] { return !m_model->isAdding(); });
    EXPECT_EQ(names(*m_model), "b.jpg");
    m_model.reset();
    EXPECT_FALSE(waitForDiskThreads({}));
}

TEST_F(Stuck, LoaderStaysStoppedWhenTheFileComes)
{
    Hold hold(path("a.jpg"));
    add(*m_model, "a.jpg b.jpg");
    m_model->sort(ItemViewSettings::Width);
    m_model->setUseThread(true, 0);
    wait([&] { return hold.isAwaited() && m_model->itemAt(1)->isOk(); });
    m_model->stopThread(true);
    // The file is released only after the stop. An end of loading reported from then on would come
    // from a run that no longer counts.
    QObject::connect(m_model->thread(), &ThumbLoaderThread::loadFinished, [] { ADD_FAILURE(); });
    hold.release();
    m_model->setFirstVisualItem(0, 1, 0);  // the user scrolls during a run
    // Delivers what the threads have queued, or a late signal would go unnoticed.
    QCoreApplication::processEvents();
    EXPECT_FALSE(m_model->threadRunning());
    EXPECT_EQ(names(*m_model), "a.jpg b.jpg");
}

TEST_F(Stuck, FileGetsItsThumbnailWhenItComesOntoTheScreenMeanwhile)
{
    // Only entries on the screen get thumbnails now. The loader is already reading b.jpg while
    // just a.jpg is visible, and b.jpg becomes visible before its data arrive. It must still get
    // its picture.
    MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly = true;
    Hold hold(path("b.jpg"));
    add(*m_model, "a.jpg b.jpg");
    m_model->setUseThread(true, 0);
    m_model->setFirstVisualItem(0, 0, 0);
    wait([&] { return hold.isAwaited(); });
    m_model->setFirstVisualItem(1, 1, 1);
    hold.release();
    wait([&] { return m_model->itemAt(1)->getImage(); });
}

}  // namespace

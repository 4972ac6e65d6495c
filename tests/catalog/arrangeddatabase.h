/*
 * Provides a database laid out in nested folders, and a way to stop a write halfway. The fixture
 * creates its catalog files first and then opens the database, so that the lookups by name find
 * them. SlowWrite replaces the file layer for the whole process, which lets a test act while
 * another thread is inside its first flush; result() then lets that thread go on, waits for it and
 * restores the normal layer.
 */
#pragma once

#include "catalog/fixtures/testdatabase.h"
#include "platform/files/filelayer.h"

#include <QDir>
#include <QSemaphore>
#include <QStandardPaths>
#include <gmock/gmock.h>
#include <thread>

// An open database with catalogs and folders that tests can rename, move and delete.
class ArrangedDatabase : public testing::Test {
protected:
    void SetUp() override
    {
        // Files left by an earlier run would otherwise be taken for ones this test moved there.
        QDir(trash()).removeRecursively();
        test.make("one.tavrolind7");
        test.make("Disks/one.tavrolind7");
        test.make("Disks/Old/two.tavrolind7");
        test.open();
        one = catalog("one.tavrolind7");
        two = catalog("Disks/Old/two.tavrolind7");
        old = two->block().mCatFolderID;
        disks = CatalogFolders::singleton().find(old)->parent;
    }

    CatalogRef catalog(const QString &name) const { return CatalogList::singleton().find(test.id(name)); }
    QStringList filesIn(const QString &folder) const
    {
        // Hidden files count too, so leftover temporary files are noticed.
        return QDir(test.path(folder)).entryList(QDir::Files | QDir::Hidden | QDir::System);
    }
    static QString trash()
    {
        return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
    }
    // The catalog as another program would read it.
    static CatalogRef fromFile(const QString &path)
    {
        CatalogRef found;
        if (CatalogStorage::open(path, 0, &found) == 0)
            found->setPlace(0, "any", path);
        return found;
    }

    TestDatabase test;
    Announcements announcements;
    CatalogRef one, two;
    quint32 disks = 0, old = 0;
};

// Runs `work` on another thread and holds it up in its first flush. The constructor returns when that has
// begun.
class SlowWrite : public platform::FileLayer {
public:
    // `work` must flush at least once, or the constructor waits forever.
    explicit SlowWrite(const std::function<int()> &work)
    {
        platform::setFileLayer(this);
        m_thread = std::thread([this, work] { m_result = work(); });
        m_flushing.acquire();
    }
    ~SlowWrite() override { result(); }

    int result()
    {
        // Runs again from the destructor, so joinable() guards the join. Joining first also makes
        // m_result final before it is read.
        m_goOn.release();
        if (m_thread.joinable())
            m_thread.join();
        platform::setFileLayer(nullptr);
        return m_result;
    }
    int fsync(int file) override
    {
        // Only the first flush waits, and for 200 ms at most, so a test that itself waits for this
        // thread still gets on.
        if (!m_waited.exchange(true)) {
            m_flushing.release();
            m_goOn.tryAcquire(1, 200);
        }
        return FileLayer::fsync(file);
    }

private:
    QSemaphore m_flushing, m_goOn;
    std::atomic<bool> m_waited = false;
    int m_result = -1;
    std::thread m_thread;
};

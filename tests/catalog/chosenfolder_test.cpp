/*
 * Runs the check of a newly chosen database folder against a file layer with one fault at a time,
 * and compares the alert that follows with the expected texts. A folder without faults must raise
 * no alert. In every case the folder must be empty afterwards.
 */
#include "catalog/database/chosenfolder.h"

#include "catalog/database/database.texts.h"
#include "core/feedback/resulttext.texts.h"
#include "platform/files/filelayer.h"
#include "support/alertanswers.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <cerrno>
#include <fcntl.h>
#include <gtest/gtest.h>

namespace {
enum class Fault { None, IsFull, RenamesOverNothing, MakesFilesTwice };

class FaultyShare : public platform::FileLayer {
public:
    explicit FaultyShare(Fault fault)
        : m_fault(fault)
    {
        // The file layer is shared by the whole program, so the destructor has to put the default
        // back.
        platform::setFileLayer(this);
    }
    ~FaultyShare() override { platform::setFileLayer(nullptr); }

    int open(const char *path, int flags, mode_t mode) override
    {
        // Without O_EXCL, making a file that already exists succeeds instead of failing with
        // EEXIST.
        return FileLayer::open(path, m_fault == Fault::MakesFilesTwice ? flags & ~O_EXCL : flags, mode);
    }
    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override
    {
        return m_fault == Fault::IsFull ? fail(ENOSPC) : FileLayer::pwrite(file, data, length, offset);
    }
    int rename(const char *from, const char *to, unsigned flags) override
    {
        return m_fault == Fault::RenamesOverNothing ? fail(EACCES) : FileLayer::rename(from, to, flags);
    }

private:
    static int fail(int error)
    {
        errno = error;
        return -1;
    }
    const Fault m_fault;
};
}

TEST(ChosenDatabaseFolder, IsCheckedForWhatItCannotDoAndStaysEmpty)
{
    const struct {
        Fault fault;
        QString message, reason;
    } cases[] = {
        {Fault::None, {}, {}},
        {Fault::IsFull, Text::FolderKeepsNoChanges(), Text::ReasonDiskFull()},
        {Fault::RenamesOverNothing, Text::FolderKeepsNoChanges(), Text::ReasonWriteProtected()},
        {Fault::MakesFilesTwice, Text::FolderForOneComputer(), Text::FolderForOneComputerReason()},
    };
    for (const auto &[fault, message, reason] : cases) {
        const QTemporaryDir folder;
        const FaultyShare share(fault);
        std::optional<Alert> told;
        const Installed<AlertAnswers> people([&](const Alert &alert) {
            told = alert;
            return AlertAnswer::FirstButton;
        });
        QObject context;
        checkChosenFolder(&context, folder.path());
        // Without a fault nothing ends the wait early, so it lasts the full 300 ms. The other
        // cases end with their alert, after 5000 ms at the latest.
        constexpr int untilNothingComes = 300, longestWait = 5000; // milliseconds
        const bool isTold = QTest::qWaitFor(
            [&] { return told.has_value(); }, message.isNull() ? untilNothingComes : longestWait);
        EXPECT_EQ(isTold, !message.isNull());
        EXPECT_EQ(told.value_or(Alert()).message, message);
        EXPECT_EQ(told.value_or(Alert()).information, reason);
        // Hidden entries count too, so a leftover trial file with a dot name would be noticed.
        EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
    }
}

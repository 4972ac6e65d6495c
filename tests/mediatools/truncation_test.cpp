/*
 * Cuts the zeros off JPEG files and checks that the rest stays as it was: first with truncateJpeg
 * on plain files, then with truncateJpegs on catalog items, last through the window and its keys.
 * The tests append zeros to one small picture, so the bytes beyond its size show what was removed.
 */
#include "catalog/fixtures/samplevolume.h"
#include "mediatools/truncation/jpegtruncation.h"
#include "mediatools/windows/truncation.h"
#include "platform/files/files.h"
#include "support/dialogs.h"
#include "support/pictures.h"

#include <QFileInfo>
#include <QTest>

static const QByteArray picture = savedAs(quarteredPicture(60, 40), "jpg");

TEST(JpegTruncation, RemovesOnlyZerosAfterTheEndOfAPicture)
{
    // With block - 1 zeros, the last MiB of the file begins exactly with the final byte of the
    // picture.
    constexpr qsizetype block = 1 << 20;
    const struct {
        const char *what;
        QByteArray content;
        qsizetype freed;
    } cases[] = {
        {"no zeros", picture, 0},
        {"some", picture + QByteArray(4096, 0), 4096},
        {"a block of the reader and its seam", picture + QByteArray(block - 1, 0), block - 1},
        {"large", picture + QByteArray(25 * block, 0), 25 * block},
        {"a film behind the picture", picture + "moov" + QByteArray(10, 0), 0},
        {"nothing but zeros", QByteArray(3 * block, 0), 0},
        {"empty", "", 0},
    };
    const QTemporaryDir folder;
    const QString path = folder.filePath("a b%d.JPG");
    for (const auto &c : cases) {
        writeFile(path, c.content);
        // Starts at 1, so that a call which leaves it alone fails where 0 is expected.
        quint64 freed = 1;
        EXPECT_EQ(int(truncateJpeg(path, false, &freed)), 0) << c.what;
        EXPECT_EQ(freed, quint64(c.freed)) << c.what;
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        EXPECT_TRUE(file.readAll() == c.content.chopped(c.freed)) << c.what;
    }
}

TEST(JpegTruncation, KeepsTheExactDateAndUpdatesTheCatalog)
{
    const AnsweredAlerts alerts;
    const SampleLibrary library;
    const SampleVolume disk{library, {{"a.jpeg"}, {"b.jpg.txt"}, {"lost.jpg"}}};
    for (const char *name : {"a.jpeg", "b.jpg.txt"})
        writeFile(disk.path(name), picture + QByteArray(1000, 0));
    // The item stays in the catalog while its file is gone, which is why wereAllDone has to be
    // false below.
    QFile::remove(disk.path("lost.jpg"));
    platform::FileId before, after;
    ASSERT_EQ(platform::fileId(disk.path("a.jpeg").toUtf8(), &before), 0);

    const TruncatedJpegs done =
        truncateJpegs({disk.at("a.jpeg"), disk.at("b.jpg.txt"), disk.at("lost.jpg")}, true);
    // 2000 zeros were added to the two files, but b.jpg.txt keeps its half because of its suffix.
    EXPECT_EQ(done.freedBytes, 1000u);
    EXPECT_FALSE(done.wereAllDone);
    ASSERT_EQ(platform::fileId(disk.path("a.jpeg").toUtf8(), &after), 0);
    EXPECT_EQ(after.modified, before.modified);
    EXPECT_EQ(disk.at("a.jpeg")->size(), quint64(picture.size()));
    EXPECT_EQ(QFileInfo(disk.path("b.jpg.txt")).size(), picture.size() + 1000);
}

TEST(JpegTruncation, CanBeControlledWithKeys)
{
    const AnsweredAlerts alerts;
    const SampleLibrary library;
    const SampleVolume disk{library, {{"a.jpg"}}};
    writeFile(disk.path("a.jpg"), picture + QByteArray(1000, 0));
    // Returns how many of the added zeros are left after the key. The window has to outlive the
    // key press, since isVisible is asked afterwards.
    const auto sizeAfter = [&](const char *focused, Qt::Key key) {
        TavTruncJPG::showTruncJPGForFiles({disk.at("a.jpg")});
        QWidget *window = nullptr;
        for (QWidget *each : QApplication::topLevelWidgets())
            window = dynamic_cast<TavTruncJPG *>(each) ? each : window;
        QAbstractButton &button = control(*window, focused);
        button.setFocus();
        QTest::keyClick(&button, key);
        EXPECT_FALSE(window->isVisible());
        return QFileInfo(disk.path("a.jpg")).size() - picture.size();
    };
    // The three calls share one file, so the two that cancel must come before the one that
    // truncates.
    EXPECT_EQ(sizeAfter("Keep the modification date", Qt::Key_Escape), 1000);
    EXPECT_EQ(sizeAfter("Cancel", Qt::Key_Return), 1000);
    EXPECT_EQ(sizeAfter("Keep the modification date", Qt::Key_Return), 0);
}

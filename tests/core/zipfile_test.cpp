/*
 * Packs files and folders of a temporary folder, opens the archives again and compares what comes
 * out. Names in the tests are relative to that folder, and path, save and load turn them into real
 * files. The later tests change bytes of a sound archive and expect a refusal or at least an
 * orderly end.
 */
#include "core/files/fileengine.h"
#include "core/formats/zipfile.h"
#include "support/fuzz.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Zip : public testing::Test {
protected:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    void save(const QString &name, const QByteArray &content)
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        // The assertion leaves only save, so the calling test goes on after a failure.
        ASSERT_EQ(feSaveFile(path(name), content), 0);
    }
    QByteArray load(const QString &name)
    {
        QByteArray content;
        feLoadFile(path(name), &content);
        return content;
    }

    QTemporaryDir m_folder;
};

}

TEST_F(Zip, AFolderCanBePackedAndUnpacked)
{
    const QByteArray large = QByteArray("0123456789").repeated(50000);
    save("in/doc.kml", "<kml/>");
    save("in/images/Übersicht 1.txt", large);
    save("in/empty", "");
    ASSERT_EQ(compressToZIPFile(path("in"), path("out.kmz"), true), 0);
    EXPECT_FALSE(feFileExists(path("in")));

    const auto archive = zipFile::open(path("out.kmz"));
    ASSERT_TRUE(archive);
    QStringList names;
    for (const zipFile::Member &member : archive->members()) {
        names += member.name;
        // Times in a ZIP file have steps of two seconds, hence the tolerance of 2.
        const TMTime packed = convDOZZTime2TamblorTime(member.dosTime, member.dosDate);
        EXPECT_NEAR(packed, convMacTime2TamblorTime(KVGetDateTime()), 2) << qPrintable(member.name);
    }
    names.sort();
    // Names start below the packed folder, and a subfolder has a member of its own that ends in a
    // slash.
    EXPECT_EQ(names, QStringList({"doc.kml", "empty", "images/", "images/Übersicht 1.txt"}));
    EXPECT_EQ(readFileDataFromZip(*archive, "doc.kml"), "<kml/>");
    EXPECT_EQ(archive->read("images/Übersicht 1.txt"), large);
    // A limit one byte below the 500,000 gives no value at all, not a shortened text.
    EXPECT_EQ(archive->read("images/Übersicht 1.txt", large.size() - 1), std::nullopt);
    const std::optional<QByteArray> empty = readFileDataFromZip(*archive, "empty");
    // An empty member is a value without bytes, which differs from the nullopt of a missing one.
    EXPECT_TRUE(empty && empty->isEmpty());
    EXPECT_EQ(readFileDataFromZip(*archive, "missing"), std::nullopt);
}

TEST_F(Zip, TheOriginalIsKeptIfItCannotBePackedCompletely)
{
    save("in/file", "content");
    // The link's target doesn't exist, so the folder can't be packed as a whole.
    ASSERT_TRUE(QFile::link(path("elsewhere"), path("in/link")));
    EXPECT_NE(compressToZIPFile(path("in"), path("out.zip"), true), 0);
    EXPECT_NE(compressToZIPFile(path("in/file"), path("missing/out.zip"), true), 0);
    EXPECT_NE(compressToZIPFile(path("nothing"), path("out.zip"), true), 0);
    EXPECT_EQ(load("in/file"), "content");
    EXPECT_FALSE(feFileExists(path("out.zip")));
}

TEST_F(Zip, DamagedMembersAreNotRead)
{
    save("file.txt", QByteArray("some text that packs to more than a few bytes"));
    ASSERT_EQ(compressToZIPFile(path("file.txt"), path("out.zip"), false), 0);
    EXPECT_TRUE(feFileExists(path("file.txt")));
    QByteArray bytes = load("out.zip");
    // The first match is the name in front of the packed data. It has 8 characters, so 12 is four
    // bytes past its end. The directory at the end of the archive stays intact, and the archive
    // can still be opened.
    const qsizetype packedText = bytes.indexOf("file.txt") + 12;
    bytes[packedText] = char(bytes[packedText] ^ 1);
    save("out.zip", bytes);
    const auto archive = zipFile::open(path("out.zip"));
    ASSERT_TRUE(archive);
    EXPECT_EQ(archive->read("file.txt"), std::nullopt);
    EXPECT_FALSE(zipFile::open(path("file.txt")));
    EXPECT_FALSE(zipFile::open(m_folder.path()));
}

TEST_F(Zip, SurvivesDamagedArchives)
{
    save("in/a", QByteArray(300, 'a'));
    save("in/b/c", "c");
    ASSERT_EQ(compressToZIPFile(path("in"), path("out.zip"), true), 0);
    const QByteArray sound = load("out.zip");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        ASSERT_EQ(feSaveFile(path("damaged.zip"), fuzzer.damaged(sound)), 0);
        const auto archive = zipFile::open(path("damaged.zip"));
        if (!archive)
            continue;
        // Results don't matter here; opening and reading only have to return for every damaged
        // copy.
        for (const zipFile::Member &member : archive->members())
            archive->read(member.name);
    }
}

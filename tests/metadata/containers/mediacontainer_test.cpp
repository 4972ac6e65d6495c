/*
 * Tests the opening of films through ffmpeg's libraries, on files that the ffmpeg program makes in
 * a temporary folder. A container is opened with a list of permitted formats, its tracks are
 * examined, and a TrackDecoder then seeks and returns frames until none are left. Besides keys and
 * times, the tests check which files may be opened and how much of a large file is read.
 */
#include "metadata/containers/trackdecoder.h"

#include "support/mediafiles.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

namespace {
class CountingFile : public QFile {
public:
    // The counter belongs to the caller, since the container takes over the file itself. It must
    // outlive both.
    CountingFile(const QString &path, qint64 &bytesRead)
        : QFile(path)
        , m_bytesRead(bytesRead)
    {
    }

protected:
    qint64 readData(char *data, qint64 most) override
    {
        const qint64 count = QFile::readData(data, most);
        m_bytesRead += count;
        return count;
    }

private:
    qint64 &m_bytesRead;
};
}

TEST(MediaContainer, ReturnsKeysTracksAndFrames)
{
    const QTemporaryDir folder;
    const QString path = madeByFfmpeg(folder.filePath("a.mkv"),
        "-f lavfi -i testsrc=s=64x48:r=10:d=3 -c:v mpeg4 -g 10 -metadata Title=File -metadata:s:v "
        "title=Track "
        "-metadata:s:v mood=calm");
    // The file is Matroska, which this list lacks, so it is refused.
    EXPECT_FALSE(MediaContainer::open(path, "avi,ogg"));
    const auto film = MediaContainer::open(path, "avi,matroska");
    ASSERT_TRUE(film);
    film->examineTracks();
    EXPECT_EQ(film->duration(), 3);
    // Keys match in any case, and the title of the file goes before that of the track. The mood is
    // found although only the track has one.
    EXPECT_EQ(film->value("TITLE"), "File");
    EXPECT_EQ(film->value("mood"), "calm");
    EXPECT_FALSE(film->firstTrack(AVMEDIA_TYPE_AUDIO));

    TrackDecoder decoder(*film, *film->firstTrack(AVMEDIA_TYPE_VIDEO));
    ASSERT_TRUE(decoder.seek(2.5));
    QList<double> times;
    while (const AvFrame frame = decoder.next())
        times << decoder.timeOf(*frame).value_or(-1);
    // With 10 frames per second and a key frame every 10 frames, seeking to 2.5 goes back to the
    // key frame at 2. Frames 20 to 29 remain.
    ASSERT_EQ(times.size(), 10);
    EXPECT_EQ(times.first(), 2);
}

TEST(MediaContainer, APlaylistOpensNoOtherFile)
{
    const QTemporaryDir folder;
    madeByFfmpeg(folder.filePath("other.avi"), "-f lavfi -i testsrc=s=64x48:d=1");
    QFile list(folder.filePath("list.avi"));
    ASSERT_TRUE(list.open(QFile::WriteOnly));
    list.write("ffconcat version 1.0\nfile other.avi\n");
    list.close();
    const QString before = QDir::currentPath();
    // The playlist names its film by a relative path. From this folder the film can be found, so a
    // refusal isn't just due to a missing file.
    QDir::setCurrent(folder.path());
    EXPECT_FALSE(MediaContainer::open(list.fileName(), "avi"));
    EXPECT_FALSE(MediaContainer::open(list.fileName(), "avi,concat"));
    QDir::setCurrent(before);
}

TEST(MediaContainer, AnUnfinishedDownloadIsNotSearchedToItsEnd)
{
    constexpr qint64 wholeSize = 1 << 30, enough = 200 << 20;
    const QTemporaryDir folder;
    for (const char *name : {"a.avi", "a.mkv", "a.mpg"}) {
        const QString path = madeByFfmpeg(folder.filePath(name), "-f lavfi -i testsrc=s=64x48:d=5");
        QFile file(path);
        // Keeps the first half of the film and fills up to 1 GiB with zeros, as a download that
        // reserved its space would look.
        ASSERT_TRUE(file.resize(file.size() / 2) && file.resize(wholeSize));
        qint64 bytesRead = 0;
        auto counting = std::make_unique<CountingFile>(path, bytesRead);
        // Without Qt's buffer, the count holds only what the container asked for.
        ASSERT_TRUE(counting->open(QFile::ReadOnly | QFile::Unbuffered));
        const auto film = MediaContainer::open(std::move(counting), "avi,matroska,mpeg", name);
        ASSERT_TRUE(film) << name;
        film->examineTracks();
        TrackDecoder decoder(*film, *film->firstTrack(AVMEDIA_TYPE_VIDEO));
        int frames = 0;
        while (decoder.next())
            ++frames;
        EXPECT_GT(frames, 10) << name;
        EXPECT_LT(bytesRead, enough) << name;
    }
}

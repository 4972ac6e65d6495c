#include "metadata/client/moviegenerators.h"

#include "catalog/media/codecnames.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/text/countedtext.h"
#include "metadata/client/client.texts.h"
#include "metadata/client/movieprefs.h"

QString movieTimeText(double seconds)
{
    const auto whole = qint64(seconds);
    return QString::asprintf("%lli:%02lli:%02lli", whole / 3600, whole / 60 % 60, whole % 60);
}

bool TavMovieThumbnailGenerator::canOpenFileWithSuffix(const QString &suffix)
{
    static const QStringList suffixes = {"mp4", "mov", "m4v", "avi", "mts", "m2ts", "m2v", "mpg", "mpeg",
        "ts", "mkv", "flv", "divx", "wmv", "webm", "cine", "insv", "lrv", "braw", "r3d", "nev"};
    const QString lower = suffix.toLower();
    return lower == "mxf" ? Prefs::tryToPlayMXF.get() : suffixes.contains(lower);
}

int TavMovieThumbnailGenerator::setupEngineForFile(const QString &path)
{
    m_helper = crashGuardSimpleInit();
    m_path = path;
    const auto facts =
        MovieFacts::decode(crashGuardGetInfo(*m_helper, HelperCommand::MovieProperties, path, 0));
    m_facts = facts.value_or(MovieFacts());
    if (facts)
        return 0;
    TavLog("Cannot create Movie Contact Sheet. No video track in file " + path);
    return Result::CannotReadPicture;
}

QString TavMovieThumbnailGenerator::videoCodecString() const
{
    return m_facts.videoCodec ? miGetVideoCodecString(m_facts.videoCodec) : QString();
}

QString TavMovieThumbnailGenerator::numAudioChannelsString() const
{
    constexpr CountedText text = {Text::OneSoundChannel, Text::MovieSoundChannels};
    return m_facts.firstSound.channels ? text(m_facts.firstSound.channels) : QString();
}

QString TavMovieThumbnailGenerator::audioCodecString() const
{
    return m_facts.firstSound.codec ? miAVCopyAudioCodecString(m_facts.firstSound.codec) : QString();
}

QImage TavMovieThumbnailGenerator::movieThumbnailAtSeconds(double seconds, QSize size)
{
    if (!m_facts.hasFrames)
        return {};
    const QSize fitted = size.isEmpty() ? QSize(0, 0) : m_facts.size.scaled(size, Qt::KeepAspectRatio);
    const auto longestSide = quint32(std::max(fitted.width(), fitted.height()));
    const QImage frame =
        QImage::fromData(crashGuardGetMovieFrame(*m_helper, m_path, seconds, longestSide), "jpeg");
    if (frame.isNull())
        TavLog("No frame at " + QString::number(seconds) + " seconds of " + m_path);
    return frame;
}

int TavMovieThumbnailGenerator::shutDownEngine()
{
    m_helper.reset();
    m_facts = {};
    return 0;
}

int TavMovieThumbnailPreviewGenerator::setupEngineForFile(const QString &)
{
    dummySize = {1024, 786};
    dummyDuration = 1370;
    dummyFPS = 29.99;
    return 0;
}

QString TavMovieThumbnailPreviewGenerator::numAudioChannelsString() const
{
    return Text::MovieSoundChannels(2);
}

QImage TavMovieThumbnailPreviewGenerator::movieThumbnailAtSeconds(double, QSize size)
{
    QImage frame(size, QImage::Format_RGB32);
    frame.fill(Qt::black);
    return frame;
}

/*
 * Asks ffprobe and ffmpeg about a source file and turns their answers into plain values. tracksOf
 * parses ffprobe's JSON, builds a SourceTrack from each stream and sorts the result; secondsOf and
 * pictureOf run a tool of their own, while lacksItsEnd looks at the bytes of the file itself.
 * Nothing is kept between calls, so each one does its work again. Failures come back as an empty
 * list, empty bytes, 0 or false.
 */
#include "mediatools/converting/sourcetracks.h"

#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "mediatools/converting/conversionchoice.h"
#include "mediatools/converting/converting.texts.h"
#include "metadata/client/ffmpegconnector.h"
#include "platform/system/childprocess.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>

static SourceTrack::Kind kindOf(const QJsonObject &facts)
{
    // Comes before the codec type, because ffprobe reports a cover as a video stream.
    if (facts["disposition"]["attached_pic"].toInt())
        return SourceTrack::Cover;
    static const QHash<QString, SourceTrack::Kind> kinds = {{"video", SourceTrack::Video},
        {"audio", SourceTrack::Audio}, {"subtitle", SourceTrack::Subtitles},
        {"attachment", SourceTrack::Attachment}};
    return kinds.value(facts["codec_type"].toString(), SourceTrack::Data);
}

static SourceTrack trackOf(const QJsonObject &facts)
{
    // ffprobe writes bits_per_raw_sample as a JSON string, so toInt() on the value itself would
    // give 0. Missing keys become 0 or a null string.
    SourceTrack track = {.kind = kindOf(facts),
        .number = facts["index"].toInt(),
        .codec = facts["codec_name"].toString(),
        .tag = facts["codec_tag_string"].toString(),
        .bits = facts["bits_per_raw_sample"].toString().toInt(),
        .width = facts["width"].toInt(),
        .height = facts["height"].toInt(),
        .pixelFormat = facts["pix_fmt"].toString(),
        .transfer = facts["color_transfer"].toString(),
        .primaries = facts["color_primaries"].toString(),
        .matrix = facts["color_space"].toString()};
    const QJsonObject texts = facts["tags"].toObject();
    // Some formats write their keys in capitals. Lookups such as "language" use small letters.
    for (auto text = texts.begin(); text != texts.end(); ++text)
        track.texts.insert(text.key().toLower(), text.value().toString());
    for (const QJsonValue &more : facts["side_data_list"].toArray()) {
        track.isDolbyVision |= more["side_data_type"].toString().startsWith("DOVI");
        track.isTurned |= more["rotation"].toInt() != 0;
    }
    return track;
}

bool SourceTrack::isHdr() const
{
    return transfer == "smpte2084" || transfer == "arib-std-b67"; // PQ and HLG
}

QString SourceTrack::name() const
{
    // With "eng" and the title "Live", the name is "English 'Live'". Without either, the track
    // numbered 2 is called track 3, because people count from 1.
    const QString code = texts.value("language");
    const QLocale::Language known = QLocale::codeToLanguage(code);
    const QString language = known == QLocale::AnyLanguage ? QString() : QLocale::languageToString(known);
    const QString title = texts.value("title", texts.value("filename"));
    if (title.isEmpty())
        return language.isEmpty() ? Text::TrackNumber(number + 1) : language;
    return language.isEmpty() ? title : language + " '" + title + '\'';
}

static constexpr int longestLookMs = 60'000; // the file may be on a slow network share

QList<SourceTrack> tracksOf(const QString &path)
{
    const QStringList arguments =
        QStringList{"-v", "quiet", "-show_streams", "-of", "json"} + conversionSource(path);
    const platform::ChildResult said =
        platform::runOffline(ffmpegConnector::sharedManager().ffprobePath(), arguments, longestLookMs);
    QList<SourceTrack> tracks;
    for (const QJsonValue &facts : QJsonDocument::fromJson(said.output)["streams"].toArray())
        tracks << trackOf(facts.toObject());
    // The order of the Kind values puts video first. Areas are negated so that 1920x1080
    // (-2073600) precedes 1280x720 (-921600). Other tracks of one kind compare as equal and keep
    // ffprobe's order, for which the sort must be stable.
    std::ranges::stable_sort(tracks, {}, [](const SourceTrack &track) {
        return std::pair(track.kind, track.kind == SourceTrack::Video ? -track.width * track.height : 0);
    });
    return tracks;
}

QByteArray pictureOf(const QString &path, const SourceTrack &cover)
{
    // "-c copy" passes on the stored image without encoding it again.
    const QStringList arguments = QStringList{"-v", "quiet"} + conversionSource(path)
        + QStringList{"-map", "0:" + QString::number(cover.number), "-c", "copy", "-f", "image2pipe", "-"};
    return platform::runOffline(ffmpegConnector::sharedManager().ffmpegPath(), arguments, longestLookMs)
        .output;
}

double secondsOf(const QString &path)
{
    const QStringList arguments =
        QStringList{"-v", "quiet", "-show_entries", "format=duration", "-of", "csv=p=0"}
        + conversionSource(path);
    // The output is a bare number and a line break. Text such as "N/A" isn't a number and gives 0.
    return platform::runOffline(ffmpegConnector::sharedManager().ffprobePath(), arguments, longestLookMs)
        .output.trimmed()
        .toDouble();
}

bool lacksItsEnd(const QString &path)
{
    constexpr quint32 unknownSize = 0xFFFFFFFF; // in streams, and in WAV files over 4 GB
    constexpr qint64 mostPadding = 16'384;
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return false;
    // 32 bytes reach exactly to the end of a CAF file's format code, which endsWith checks below.
    const QByteArray start = file.read(32);
    const quint64 fileSize = feGetTotalFileSize(path);
    // The size leaves out the 8 bytes up to its own end: a complete file of 1,000 bytes says 992.
    if (const quint32 size = ByteReader(start.mid(4)).u32(); start.startsWith("RIFF"))
        return size != unknownSize && size > fileSize;
    if (start.startsWith("RF64")) // a WAV file that may be over 4 GB
        return ByteReader(start.mid(20)).u64() > fileSize;
    // Sound that isn't compressed, in an AIFF or CAF file.
    const bool mayEndInSilence =
        start.startsWith("FORM") || (start.startsWith("caff") && start.endsWith("lpcm"));
    // Shorter runs of zeros count as ordinary padding. A failed or short read can't reach the full
    // count, so it gives false.
    return !mayEndInSilence && file.size() > mostPadding && file.seek(file.size() - mostPadding)
        && file.read(mostPadding).count('\0') == mostPadding;
}

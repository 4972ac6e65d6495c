/*
 * Reads an audio CD through libcdio and through the files of its mounted volume. Both sources of
 * the table of contents give a list of sessions, which discOf() joins into one track list with
 * playing times. The other methods then fill this disc with CD-Text, codes, file names or a sound
 * file. They know a track by its position: index 0 in the list is track 1 for the drive and for
 * the files.
 */
#include "cataloging/discs/discdrive.h"

#include "catalog/entries/itempaths.h"
#include "core/base/bytes.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"

#include <QFile>
#include <QRegularExpression>
#include <cdio/cdio.h>
#include <cdio/cdtext.h>
#include <cdio/logging.h>
#include <mutex>

struct DiscDrive::Drive {
    explicit Drive(const QString &device);
    ~Drive()
    {
        if (cdio)
            cdio_destroy(cdio);
    }
    Drive(const Drive &) = delete;

    // Null if the device has no name or couldn't be opened, so test it before a call to libcdio.
    CdIo_t *cdio = nullptr;
};

namespace {
struct Session {
    quint32 leadOutBlock = 0;
    QList<DiscTrack> tracks;
};

void logDriveMessage(cdio_log_level_t level, const char *message)
{
    if (level >= CDIO_LOG_WARN)
        TavLog(formatText("audio disc: %@", {message}));
}

caAudioCD discOf(QList<Session> sessions)
{
    caAudioCD disc;
    if (sessions.isEmpty())
        return disc;
    disc.firstSessionTracks = sessions.first().tracks.size();
    disc.leadOutBlock = sessions.first().leadOutBlock;
    for (Session &session : sessions) {
        for (qsizetype i = 0; i < session.tracks.size(); ++i) {
            DiscTrack &track = session.tracks[i];
            const bool isLast = i + 1 == session.tracks.size();
            // The last track ends at the lead-out of its own session, not at the next session, so
            // the gap between sessions doesn't count as music.
            const quint32 end = isLast ? session.leadOutBlock : session.tracks[i + 1].startBlock;
            // Other tracks keep their 0 seconds. The comparison also stops the unsigned
            // subtraction from wrapping. With 75 blocks per second, a track from block 150 to
            // 15,225 lasts 15,075 / 75 = 201 seconds.
            if (!track.isData && end > track.startBlock)
                track.seconds = (end - track.startBlock) / caAudioCD::blocksPerSecond;
        }
        disc.tracks += session.tracks;
    }
    return disc.tracks.size() <= caAudioCD::mostTracks ? disc : caAudioCD(); // otherwise the table is damaged
}

QString tableFile(const platform::Volume &volume)
{
    return volume.mountPath + "/.TOC.plist";
}

// Missing keys become 0, false or an empty list. If the file can't be loaded, the result is empty
// and tableOfContents() turns to the drive.
QList<Session> sessionsInFile(const QString &path)
{
    constexpr quint64 largestTable = 1 << 20;
    QByteArray bytes;
    if (feLoadFile(path, &bytes, largestTable) != 0)
        return {};
    QList<Session> sessions;
    for (const QVariant &entry : readPropertyList(bytes).toMap().value("Sessions").toList()) {
        const QVariantMap stored = entry.toMap();
        Session session{stored.value("Leadout Block").toUInt(), {}};
        for (const QVariant &track : stored.value("Track Array").toList()) {
            const QVariantMap values = track.toMap();
            session.tracks.append(
                {values.value("Data").toBool(), values.value("Start Block").toUInt(), 0, {}, {}, {}});
        }
        sessions.append(session);
    }
    return sessions;
}

// The drive doesn't report sessions. A data track after music is in a separate session. Between the two
// sessions are the lead-out of the first and the lead-in of the second.
QList<Session> sessionsOnDrive(const CdIo_t *drive)
{
    constexpr quint32 betweenSessions = 11'400;
    const track_t first = cdio_get_first_track_num(drive), last = cdio_get_last_track_num(drive);
    const lba_t end = cdio_get_track_lba(drive, CDIO_CDROM_LEADOUT_TRACK);
    // The end is tested while it is still signed: as a quint32, a negative error value would be a
    // huge block number.
    if (first == CDIO_INVALID_TRACK || last == CDIO_INVALID_TRACK || end < 0)
        return {};
    Session session{quint32(end), {}};
    for (int number = first; number <= last; ++number) {
        const bool isData = cdio_get_track_format(drive, track_t(number)) != TRACK_FORMAT_AUDIO;
        const lba_t start = cdio_get_track_lba(drive, track_t(number));
        session.tracks.append({isData, quint32(qMax(0, start)), 0, {}, {}, {}});
    }
    const qsizetype count = session.tracks.size();
    // Only one data track directly after music is split off. A disc that ends with two data tracks
    // stays one session.
    const bool closesWithData =
        count > 1 && session.tracks[count - 1].isData && !session.tracks[count - 2].isData;
    if (!closesWithData || session.tracks.last().startBlock < betweenSessions)
        return {session};
    // The drive reports the lead-out of the last session, so the data session takes it before the
    // music gets its own. If the data starts at block 211,400, the music ends at 211,400 - 11,400
    // = 200,000.
    const Session data{session.leadOutBlock, {session.tracks.takeLast()}};
    session.leadOutBlock = data.tracks.first().startBlock - betweenSessions;
    return {session, data};
}

// For ISRC and MCN. If a disc has none, the drive returns zeros.
QString validCode(char *code)
{
    constexpr qsizetype shortest = 10;
    const QString text = QString::fromLatin1(code);
    cdio_free(code);
    // A null pointer gives an empty text, which is too short. In "000000000000" the zeros equal
    // the size, so it is rejected too.
    return text.size() >= shortest && text.count('0') < text.size() ? text : QString();
}

// Puts a header of 44 bytes before the raw sound. The RIFF size leaves out the first 8 of them:
// one second has 44,100 * 4 = 176,400 bytes of sound, which makes 176,436.
QByteArray wavOf(const QByteArray &sound)
{
    constexpr quint32 headerBehindSize = 36, formatSize = 16, sampleRate = 44'100, bytesPerFrame = 4;
    constexpr quint16 pcm = 1, channels = 2, bits = 16;
    return "RIFF" + ByteWriter().u32(headerBehindSize + quint32(sound.size())).result() + "WAVEfmt "
        + ByteWriter()
              .u32(formatSize)
              .u16(pcm)
              .u16(channels)
              .u32(sampleRate)
              .u32(sampleRate * bytesPerFrame)
              .u16(bytesPerFrame)
              .u16(bits)
              .result()
        + "data" + ByteWriter().u32(quint32(sound.size())).result() + sound;
}

// Reads until `seconds` have passed, the track ends or the disc has a scratch.
QByteArray soundFrom(
    const CdIo_t *drive, const DiscTrack &track, quint32 seconds, const std::function<bool()> &isWanted)
{
    constexpr quint32 atOnce = caAudioCD::blocksPerSecond;
    QByteArray sound;
    QByteArray part(qsizetype(atOnce) * CDIO_CD_FRAMESIZE_RAW, '\0');
    for (quint32 second = 0; second < qMin(seconds, track.seconds) && isWanted(); ++second) {
        // The table counts blocks from the lead-in, but libcdio reads by sector numbers that begin
        // after it. Both values become signed first, so that a start inside the lead-in can't wrap
        // to a huge number.
        const lsn_t start = lsn_t(track.startBlock + second * atOnce) - lsn_t(caAudioCD::leadInBlocks);
        if (cdio_read_audio_sectors(drive, part.data(), start, atOnce) != DRIVER_OP_SUCCESS)
            break;
        sound += part;
    }
    // Sound that was cut short by cancelling is dropped, but what came before a scratch is kept.
    return isWanted() ? sound : QByteArray();
}
}

DiscDrive::Drive::Drive(const QString &device)
{
    // The log handler and the drivers are set up for the whole process, while each DiscDrive makes
    // its own Drive.
    static std::once_flag isPrepared;
    std::call_once(isPrepared, [] {
        cdio_log_set_handler(logDriveMessage);
        cdio_init();
    });
    if (!device.isEmpty()) // an empty name would open the first drive
        cdio = cdio_open(QFile::encodeName(device).constData(), DRIVER_UNKNOWN);
}

DiscDrive::DiscDrive(const platform::Volume &volume)
    : m_volume(volume)
    , m_drive(std::make_unique<Drive>(volume.device))
{
}

// Stays in this file because the unique_ptr needs the complete Drive to delete it.
DiscDrive::~DiscDrive() = default;

caAudioCD DiscDrive::tableOfContents() const
{
    const caAudioCD disc = discOf(sessionsInFile(tableFile(m_volume)));
    // discOf() also returns no tracks if the file lists too many, so a damaged file leads to the
    // drive as well.
    return disc.tracks.isEmpty() && m_drive->cdio ? discOf(sessionsOnDrive(m_drive->cdio)) : disc;
}

caAudioCD DiscDrive::read() const
{
    caAudioCD disc = tableOfContents();
    disc.musicBrainzID = disc.generateMusicBrainzID();
    if (m_drive->cdio)
        getCDText(disc);
    return disc;
}

void DiscDrive::getCDText(caAudioCD &disc) const
{
    const cdtext_t *text = cdio_get_cdtext(m_drive->cdio);
    if (!text)
        return;
    // A missing field is null and becomes an empty text. A single value that isn't empty marks the
    // disc as having CD-Text. Track 0 stands for the whole disc.
    const auto value = [&](cdtext_field_t field, qsizetype track) {
        const QString found = QString::fromUtf8(cdtext_get_const(text, field, track_t(track))).trimmed();
        disc.hasCDText = disc.hasCDText || !found.isEmpty();
        return found;
    };
    disc.diskMCN = value(CDTEXT_FIELD_DISCID, 0);
    disc.diskName = value(CDTEXT_FIELD_TITLE, 0);
    disc.diskPerformer = value(CDTEXT_FIELD_PERFORMER, 0);
    for (qsizetype i = 0; i < disc.tracks.size(); ++i) {
        DiscTrack &track = disc.tracks[i];
        track.isrc = value(CDTEXT_FIELD_ISRC, i + 1);
        track.name = value(CDTEXT_FIELD_TITLE, i + 1);
        track.performer = value(CDTEXT_FIELD_PERFORMER, i + 1);
    }
}

void DiscDrive::readISRCandMCN(caAudioCD &disc, Progress &progress) const
{
    if (!m_drive->cdio)
        return;
    for (qsizetype i = 0; i < disc.tracks.size() && !progress.isCancelled(); ++i) {
        DiscTrack &track = disc.tracks[i];
        // A code from CD-Text is kept, which saves a query to the drive.
        if (!track.isData && track.isrc.isEmpty())
            track.isrc = validCode(cdio_get_track_isrc(m_drive->cdio, track_t(i + 1)));
        progress.setDone(quint64(i));
    }
    if (disc.diskMCN.isEmpty())
        disc.diskMCN = validCode(cdio_get_mcn(m_drive->cdio));
}

void DiscDrive::readFinderTitles(caAudioCD &disc) const
{
    if (!QFile::exists(tableFile(m_volume)))
        return;
    // Turns "3 Intro.aiff" into "Intro". The number is matched only at the start, so "3 U2
    // Live.aiff" becomes "U2 Live".
    static const QRegularExpression numberAndSuffix(
        "^[^ ]{1,2} |\\.aiff$", QRegularExpression::CaseInsensitiveOption);
    if (disc.diskName.isEmpty())
        disc.diskName = m_volume.name;
    for (qsizetype i = 0; i < disc.tracks.size(); ++i) {
        if (!disc.tracks[i].isData)
            disc.tracks[i].name = fileOfTrack(m_volume.mountPath, quint32(i + 1)).remove(numberAndSuffix);
    }
}

QString DiscDrive::soundOfTrack(const caAudioCD &disc, quint32 track, quint32 seconds, const QString &folder,
    const std::function<bool()> &isWanted) const
{
    const QString name =
        QFile::exists(tableFile(m_volume)) ? fileOfTrack(m_volume.mountPath, track) : QString();
    if (!name.isEmpty())
        return m_volume.mountPath + '/' + name;
    // `track` counts from 1 and must be within the list.
    const QByteArray sound =
        m_drive->cdio ? soundFrom(m_drive->cdio, disc.tracks[track - 1], seconds, isWanted) : QByteArray();
    QFile file(folder + "/track.wav");
    // An empty folder would put the file in the root directory. A failed write returns -1, which
    // fails the comparison. `file` closes on return, before the caller can use the path.
    const bool isWritten = !sound.isEmpty() && !folder.isEmpty() && file.open(QFile::WriteOnly)
        && file.write(wavOf(sound)) > sound.size();
    return isWritten ? file.fileName() : QString();
}

/*
 * Gives video tests a temporary folder, ways to make videos in it, and the values that are read
 * back from them. A test makes a file with video() or videoWith(), which return its path, and
 * passes that to ReadVideo, which reads and decodes everything at once. Preferences changed with
 * prefer() last until the fixture is destroyed.
 */
#pragma once

#include "catalog/records/exifvalues.h"
#include "catalog/records/id3record.h"
#include "catalog/records/iptcrecord.h"
#include "core/preferences/pref.h"
#include "metadata/movies/movieproducer.h"
#include "support/mediafiles.h"
#include "support/pictures.h"
#include "support/printers.h"

#include <QTemporaryDir>

// The values that Glintwick returns for a video.
struct ReadVideo {
    // Records that are missing or can't be decoded become empty ones, so tests can compare fields
    // without asking first. Without a thumbnail, the still is a null image.
    explicit ReadVideo(const QString &path, quint32 size = 128, qint32 contactSheet = 0)
    {
        cgSimpleResult result;
        trThumbGetVideoThumbAndMetaData(
            path, {.videoThumbSize = size, .videoContactSheet = contactSheet}, &result);
        info = result.mediaInfo;
        details = result.itemExtrasFDA;
        exif = exifDataRecord::decode(result.compressedEXIFData).value_or(exifDataRecord());
        iptc = iptcFullData::decode(result.compressedIPTCData).value_or(iptcFullData());
        tags = mp3CompressedTags::decode(result.compressedID3Tags).value_or(mp3CompressedTags());
        place = exifGetGPSValues(result.compressedEXIFData).value_or(ExifPosition());
        still = QImage::fromData(result.visualThumbnail);
    }
    QSize size() const { return {int(miGetWidth(info)), int(miGetHeight(info))}; }
    QString date() const { return convTMTimeToNSDate(exif.exifDateTime).toString("yyyy-MM-dd HH:mm"); }

    tmMediaInfo info;
    ItemDetails details;
    exifDataRecord exif;
    iptcFullData iptc;
    mp3CompressedTags tags;
    ExifPosition place;
    QImage still;
};

inline QByteArray lettersOf(quint32 code)
{
    return ByteWriter(ByteReader::BigEndian).u32(code).result();
}

class Videos : public testing::Test {
protected:
    // Preferences outlive a test object, so a value left behind would change the tests that run
    // later.
    ~Videos() override
    {
        for (const QString &key : m_changed)
            Pref<int>(key).reset();
    }

    QString path(const QString &name) const { return m_folder.filePath(name); }
    QString video(const QString &name, const QString &arguments) const
    {
        return madeByFfmpeg(path(name), arguments);
    }
    void prefer(const QString &key, int value)
    {
        Pref<int>(key).set(value);
        m_changed << key;
    }

    // Makes a video of one second from quarteredPicture() with these arguments.
    QString quarters(int width = 64, int height = 48) const
    {
        // The picture always has the same name, so a call with another size replaces it. The space
        // at the end lets callers append further arguments.
        quarteredPicture(width, height).save(path("quarters.png"));
        return "-loop 1 -t 1 -i " + path("quarters.png") + ' ';
    }
    // Six seconds that get brighter, so that each frame shows its time.
    static QString clock() { return "-f lavfi -i nullsrc=s=64x48:r=25:d=6,geq=20+T*35:128:128 "; }
    static double timeShownBy(const QImage &frame, QPointF where = {0.5, 0.5})
    {
        if (frame.isNull())
            return -1;
        // Reverses clock(): gray values from 0 to 255 are brought back to luma from 16 to 235,
        // then to seconds. At 3 s the luma is 20 + 3 * 35 = 125, which is shown as gray 127; 127 *
        // 219 / 255 + 16 is 125 again. A missing frame gives -1, which is near no time that a
        // video can have.
        const int gray = qGray(frame.pixel(int(frame.width() * where.x()), int(frame.height() * where.y())));
        return (gray * 219 / 255.0 + 16 - 20) / 35;
    }

    // A video whose only metadata are these children of 'moov'.
    QString videoWith(const QString &name, const QByteArray &atoms, const QByteArray &tail = {})
    {
        // Made once for each test object and then reused, since running ffmpeg takes longer than
        // copying bytes.
        if (m_bare.isEmpty())
            m_bare = contentOf(video("bare.mov", quarters() + "-c:v mpeg4 -fflags +bitexact"));
        // Here 'moov' is the last atom, behind the pictures, so it can grow without moving them
        // and the offsets stored in it stay right. The four bytes before its name are its old
        // size, which atomOf() replaces.
        const qsizetype moov = m_bare.lastIndexOf("moov");
        writeFile(
            path(name), m_bare.first(moov - 4) + atomOf("moov", m_bare.sliced(moov + 4) + atoms) + tail);
        return path(name);
    }
    // A 'meta' atom with a list of keys.
    static QByteArray keyed(const QList<std::pair<QByteArray, QByteArray>> &values, quint32 kind = 1)
    {
        QByteArray keys = lettersOf(0) + lettersOf(quint32(values.size())), items;
        // Items refer to their keys by number, counted from 1: the item for the first key has the
        // bytes 0, 0, 0, 1 where other atoms have four letters.
        for (quint32 number = 0; const auto &[key, value] : values) {
            keys += atomOf("mdta", key);
            items += itemAtomOf(lettersOf(++number), value, kind);
        }
        const QByteArray handler = atomOf("hdlr", QByteArray(8, '\0') + "mdta" + QByteArray(13, '\0'));
        return atomOf("meta", handler + atomOf("keys", keys) + atomOf("ilst", items));
    }

private:
    const QTemporaryDir m_folder;
    QByteArray m_bare;
    QStringList m_changed;
};

#include "catalog/media/filekinds.h"

#include <array>

namespace {
struct KindSuffixes {
    quint32 kinds;
    const char *suffixes;
};

constexpr KindSuffixes suffixTable[] = {
    {FileKind::Jpeg, "jpg jpeg jpe jfif cot mpo jps insp jxl"},
    {FileKind::Jpeg2000, "jp2 jpx jpf j2c"},
    {FileKind::CameraRaw,
        "fff iiq rwl nef nrw raf orf ori dng mrw crw cr2 dcr pef arw srf sr2 mos raw erf 3fr mef rw2 cr3 x3f "
        "gpr"},
    {FileKind::CameraRaw | FileKind::FinishedPhoto, "heic hif heif avif hdr exr"},
    {FileKind::MetadataToolRaw, "x3f kdc srw"},
    {FileKind::Photoshop | FileKind::OtherPhoto, "psd psb"},
    {FileKind::Pdf, "pdf ai"},
    {FileKind::Eps, "eps epsf"},
    {FileKind::Png, "png"},
    {FileKind::Bmp, "bmp"},
    {FileKind::Gif, "gif"},
    {FileKind::Tga, "tga"},
    {FileKind::Icns, "icns"},
    {FileKind::PixelmatorPro, "pxd"},
    {FileKind::WebP, "webp"},
    {FileKind::Tiff, "tif tiff"},
    {FileKind::OtherPhoto, "afdesign afphoto afpub af reb fpa amb srw eip"},
    {FileKind::Movie,
        "mov avi m4v m2v mpv mpg mpeg ts m2ts mxf r3d mts mp4 3gp 3g2 360 flv divx dv qt wmv mkv eyetv "
        "dvdmedia webm vob insv lrv braw cine crm nev"},
    {FileKind::Song,
        "wav wave mp3 aiff aif m4a m4b m4p m4r aac dss flac sd2 bwf caf dsf dsd ogg wma amr opus"},
    {FileKind::Font, "ttf otf ttc dfont"},
    {FileKind::GoPro, "gpr"},
    {FileKind::Archive | FileKind::Zip, "zip"},
    {FileKind::Archive, "cbz cbr ipa jar tar tgz tbz tbz2 txz tzst gz bz2 xz zst lz lzma z 7z rar sit sitx"},
    {FileKind::SearchedPhoto, "dpx fits"},
};

// Returns the extension in lower case as a number, or 0 if there is none or it's too long for the table.
template <typename Char>
quint64 packedSuffix(const Char *path, qsizetype length)
{
    constexpr int longest = sizeof(quint64);
    quint64 packed = 0;
    for (int size = 0; size <= longest && size < length; ++size) {
        const quint32 c = std::make_unsigned_t<Char>(path[length - 1 - size]);
        if (c == '.')
            return packed;
        if (size == longest || c >= 0x80)
            return 0;
        packed |= quint64(c >= 'A' && c <= 'Z' ? c | 0x20 : c) << (size * 8);
    }
    return 0;
}

// We need our own fast hash table, because searches check the name of every file.
class KindsBySuffix {
public:
    KindsBySuffix()
    {
        for (const KindSuffixes &row : suffixTable) {
            for (const QByteArray &suffix : QByteArray(row.suffixes).split(' ')) {
                const QByteArray end = '.' + suffix;
                const quint64 packed = packedSuffix(end.constData(), end.size());
                Entry &entry = m_entries[placeOf(packed)];
                entry = {packed, entry.kinds | row.kinds};
            }
        }
    }
    quint32 operator[](quint64 suffix) const { return m_entries[placeOf(suffix)].kinds; }

private:
    struct Entry {
        quint64 suffix = 0;
        quint32 kinds = 0;
    };
    static constexpr int sizeBits = 9; // so that two thirds of the entries are free

    // Returns the position of the extension, or the free position where it belongs.
    size_t placeOf(quint64 suffix) const
    {
        constexpr quint64 goldenRatio = 0x9E3779B97F4A7C15;
        size_t place = suffix * goldenRatio >> (64 - sizeBits);
        while (m_entries[place].suffix != 0 && m_entries[place].suffix != suffix)
            place = (place + 1) % m_entries.size();
        return place;
    }

    std::array<Entry, 1 << sizeBits> m_entries;
};

template <typename Char>
quint32 kindsOf(const Char *path, qsizetype length)
{
    static const KindsBySuffix kinds;
    // A name like ".cr2" is a hidden file without an extension, not a raw photo.
    constexpr qsizetype shortestRawPath = 5;
    const quint64 suffix = packedSuffix(path, length);
    const quint32 found = suffix ? kinds[suffix] : 0;
    return length < shortestRawPath ? found & ~(FileKind::CameraRaw | FileKind::MetadataToolRaw) : found;
}
}

quint32 fileKinds(QStringView path)
{
    return kindsOf(path.utf16(), path.size());
}

quint32 fileKinds(QByteArrayView name)
{
    return kindsOf(name.data(), name.size());
}

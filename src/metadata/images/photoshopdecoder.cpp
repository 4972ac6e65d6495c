#include "core/base/bytes.h"
#include "metadata/containers/ffmpeg.h"
#include "metadata/images/imagedecoder.h"
#include "metadata/images/inkcanvas.h"

#include <QColorSpace>
#include <QIODevice>
#include <algorithm>
#include <optional>

// A Photoshop document, big-endian:
//    0  "8BPS"    4  u16  version    12  u16  channels    14  u32  height    18  u32  width
//   22  u16  bits per channel    24  u16  mode
// Then come the palette, the resources and the layers, each after a u32 with its length, and the merged
// picture: a u16 (1 = compressed); if compressed, the length of each line as a u16; the lines of the first
// channel, then those of the second, and so on. In large documents (version 2), the lengths of layers and
// lines have twice as many bytes.
//
// The layers can be gigabytes, so they are skipped.
namespace {
struct PhotoshopMode {
    static constexpr quint16 gray = 1;
    quint16 number;
    ColorModel model = ColorModel::Other;
    quint16 colors = 0; // number of color channels; 0: this mode isn't supported
};

struct PhotoshopHead {
    static constexpr int size = 26;
    quint16 version = 0, channels = 0, depth = 0, modeNumber = 0;
    quint32 width = 0, height = 0;

    PhotoshopMode mode() const
    {
        static constexpr PhotoshopMode modes[] = {{0, ColorModel::Gray, 1},
            {PhotoshopMode::gray, ColorModel::Gray, 1}, {2, ColorModel::Rgb, 1}, {3, ColorModel::Rgb, 3},
            {4, ColorModel::Cmyk, 4}, {8, ColorModel::Gray, 1}};
        const auto *found = std::ranges::find(modes, modeNumber, &PhotoshopMode::number);
        return found == std::end(modes) ? PhotoshopMode{modeNumber} : *found;
    }

    QByteArray encode() const
    {
        ByteWriter writer(ByteReader::BigEndian);
        return writer.bytes("8BPS")
            .u16(version)
            .zeros(6)
            .u16(channels)
            .u32(height)
            .u32(width)
            .u16(depth)
            .u16(modeNumber)
            .result();
    }
    static std::optional<PhotoshopHead> decode(QByteArrayView bytes)
    {
        ByteReader reader(bytes, ByteReader::BigEndian);
        const bool isOne = reader.take(4) == QByteArrayView("8BPS");
        PhotoshopHead head;
        head.version = reader.u16();
        reader.skip(6);
        head.channels = reader.u16();
        head.height = reader.u32();
        head.width = reader.u32();
        head.depth = reader.u16();
        head.modeNumber = reader.u16();
        return isOne && reader.ok() && (head.version == 1 || head.version == 2) ? std::optional(head)
                                                                                : std::nullopt;
    }
};

quint64 numberFrom(QIODevice &file, int size)
{
    quint64 number = 0;
    for (const char byte : file.read(size))
        number = number << 8 | quint8(byte);
    return number;
}

// Reads a part and moves the file position to its end. Parts that are longer than any real one are cut off.
QByteArray partFrom(QIODevice &file)
{
    constexpr qint64 longestPart = 64 << 20;
    const auto length = qint64(numberFrom(file, 4));
    const QByteArray part = file.read(std::min(length, longestPart));
    file.skip(length - part.size());
    return part;
}

// Returns where the packets end that unpack to `size` bytes. A packet is a code n and n + 1 bytes, or, if n
// is negative, one byte that is repeated 1 - n times.
qsizetype endOfPackedLine(QByteArrayView line, qsizetype size)
{
    qsizetype end = 0;
    for (qsizetype unpacked = 0; unpacked < size && end < line.size();) {
        const int code = qint8(line[end]);
        unpacked += std::abs(code) + 1;
        end += std::max(code, 0) + 2;
    }
    return std::min(end, line.size());
}

class PhotoshopDecoder : public ImageDecoder {
public:
    PhotoshopDecoder(std::unique_ptr<QIODevice> file, const PhotoshopHead &head)
        : m_file(std::move(file))
        , m_head(head)
        , m_palette(partFrom(*m_file))
        , m_resources(partFrom(*m_file))
    {
        const int widthOfLength = head.version == 2 ? 8 : 4;
        const quint64 layers = numberFrom(*m_file, widthOfLength);
        m_picture = m_file->pos() + qint64(std::min(layers, quint64(m_file->bytesAvailable())));
        // If the number of layers is negative, the first channel after the colors is transparency. Otherwise,
        // it is a saved selection.
        const quint64 lengthOfList = layers ? numberFrom(*m_file, widthOfLength) : 0;
        m_isTransparent = lengthOfList && qint16(numberFrom(*m_file, 2)) < 0;
    }

    ImageFacts facts() const override
    {
        constexpr quint32 largestSide = 1 << 24;
        ImageFacts facts;
        if (std::max(m_head.width, m_head.height) <= largestSide)
            facts.size = QSize(int(m_head.width), int(m_head.height));
        facts.depth = m_head.depth;
        facts.model = m_head.mode().model;
        return facts;
    }

    QImage decode(int longestSide) override
    {
        const QByteArray profile = resource(ColorProfile);
        const bool isPrint = m_head.mode().model == ColorModel::Cmyk && !profile.isEmpty();
        if (const QImage print = isPrint ? decodeInks(profile, longestSide) : QImage(); !print.isNull())
            return reducedTo(print, longestSide);
        const AvFrame frame = decoded(Channels::Together);
        if (!frame)
            return {};
        QImage picture = imageOfFrame(*frame, longestSide);
        if (m_head.mode().model == ColorModel::Rgb && !profile.isEmpty())
            picture.setColorSpace(QColorSpace::fromIccProfile(profile));
        return picture;
    }

    QImage embedded(int longestSide) override
    {
        constexpr qsizetype headOfThumbnail = 28;
        const DecoderRef decoder = openWithQt({{}, resource(Thumbnail).mid(headOfThumbnail)});
        return decoder ? decoder->decode(longestSide) : QImage();
    }

private:
    // For CMYK pictures, the decoder returns RGB without regard to their color profile. OneBelowTheOther
    // returns the channels as they are, in one tall gray picture, because a document stores them that way.
    enum class Channels { Together, OneBelowTheOther };

    AvFrame decoded(Channels channels)
    {
        PhotoshopHead head = m_head;
        head.version = 1;
        head.channels = head.mode().colors;
        if (head.channels == 0 || head.channels > m_head.channels || !m_file->seek(m_picture))
            return nullptr;
        head.channels += m_isTransparent && head.channels < m_head.channels;
        const qsizetype lines = qsizetype(head.channels) * head.height;
        if (channels == Channels::OneBelowTheOther) {
            head.modeNumber = PhotoshopMode::gray;
            head.height *= std::exchange(head.channels, 1);
        }
        const auto packing = quint16(numberFrom(*m_file, 2));
        ByteWriter document(ByteReader::BigEndian);
        document.bytes(head.encode()).u32(quint32(m_palette.size())).bytes(m_palette);
        document.u32(0).u32(0).u16(packing);
        if (packing == 1) {
            const qint64 size = qint64(m_head.channels) * m_head.height * (m_head.version == 2 ? 4 : 2);
            const qint64 available = m_file->bytesAvailable();
            if (available < size || available > mostPacketBytes) // too large for the decoder
                return nullptr;
            const QByteArray lengths = m_file->read(size);
            document.zeros(2 * lines); // the decoder ignores the lengths and only skips them
            document.bytes(linesWithoutEnds(lengths, lines));
        }
        return decodedPicture(AV_CODEC_ID_PSD, document.result(), *m_file);
    }

    QImage decodeInks(const QByteArray &profile, int longestSide)
    {
        const AvFrame frame = decoded(Channels::OneBelowTheOther);
        if (!frame)
            return {};
        // The more significant byte of a value comes first.
        const int width = frame->width, height = int(m_head.height), bytes = m_head.depth / 8;
        const int channels = frame->height / height;
        InkCanvas canvas(
            profile, InkCanvas::ZeroIsFull, QSize(width, height), longestSide, channels > InkCanvas::inks);
        std::vector<quint8> line(size_t(width) * size_t(channels));
        for (int y = 0; y < height && !canvas.image.isNull(); ++y) {
            for (int channel = 0; channel < channels; ++channel) {
                const quint8 *values = frame->data[0] + qptrdiff(channel * height + y) * frame->linesize[0];
                for (int x = 0; x < width; ++x)
                    line[size_t(x * channels + channel)] = values[x * bytes];
            }
            canvas.addLine(line.data());
        }
        return canvas.image;
    }

    // ImageMagick ends each packed line with a code that means nothing, but the decoder takes it for the
    // start of the next line. Returns the lines without it, or nothing if the first line has none.
    QByteArray linesWithoutEnds(QByteArrayView lengths, qsizetype lines)
    {
        const auto lineSize = qsizetype((quint64(m_head.width) * m_head.depth + 7) / 8);
        const qint64 longest = 2 * lineSize + 1; // if each byte has its own packet; damaged ones say more
        ByteReader reader(lengths, ByteReader::BigEndian);
        QByteArray all;
        for (; lines > 0; --lines) {
            const qint64 length = m_head.version == 2 ? reader.u32() : reader.u16();
            const QByteArray line = m_file->peek(std::min({length, longest, m_file->bytesAvailable()}));
            const qsizetype end = endOfPackedLine(line, lineSize);
            if (all.isEmpty() && end >= line.size())
                return {};
            all += line.first(end);
            m_file->skip(length);
        }
        return all;
    }

    enum Resource : quint16 { Thumbnail = 1036, ColorProfile = 1039 };

    // Each resource is "8BIM", a u16 number, a name after a byte with its length, and the data after a u32
    // with its length. Name and data are padded to an even length.
    QByteArray resource(Resource wanted) const
    {
        ByteReader reader(m_resources, ByteReader::BigEndian);
        while (reader.ok() && !reader.atEnd()) {
            reader.skip(4);
            const quint16 found = reader.u16();
            reader.skip(reader.u8() | 1);
            const QByteArrayView data = reader.take(reader.u32());
            if (found == wanted)
                return data.toByteArray();
            reader.skip(data.size() & 1);
        }
        return {};
    }

    const std::unique_ptr<QIODevice> m_file;
    const PhotoshopHead m_head;
    const QByteArray m_palette, m_resources;
    qint64 m_picture = 0; // position of the merged picture
    bool m_isTransparent = false;
};
}

DecoderRef openPhotoshop(const ImageFile &file)
{
    std::unique_ptr<QIODevice> device = file.device();
    const auto head = device ? PhotoshopHead::decode(device->read(PhotoshopHead::size)) : std::nullopt;
    return head ? std::make_unique<PhotoshopDecoder>(std::move(device), *head) : nullptr;
}

QByteArray headOfLargeDocument(const QString &path)
{
    const std::unique_ptr<QIODevice> file = ImageFile{path, {}}.device();
    auto head = file ? PhotoshopHead::decode(file->read(PhotoshopHead::size)) : std::nullopt;
    if (!head)
        return {};
    head->version = 1;
    const QByteArray palette = partFrom(*file), resources = partFrom(*file);
    ByteWriter writer(ByteReader::BigEndian);
    writer.bytes(head->encode()).u32(quint32(palette.size())).bytes(palette);
    return writer.u32(quint32(resources.size())).bytes(resources).u32(0).result();
}

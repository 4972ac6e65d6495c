#include "core/base/bytes.h"
#include "metadata/images/imagedecoder.h"

#include <QIODevice>
#include <cmath>

namespace {
constexpr int largestRadianceSide = 65535;

// A Radiance file has lines of text, an empty line, a line such as "-Y 480 +X 640", and the pixels: red,
// green, blue and a common exponent. Usually, each line of pixels is compressed. It then begins with the
// bytes 2 and 2 and the width as a u16, followed by all red values, all green ones and so on: a count above
// 128 repeats the next byte; any other count is followed by that many bytes.
class RadianceDecoder : public ImageDecoder {
public:
    RadianceDecoder(std::unique_ptr<QIODevice> file, QSize size)
        : m_file(std::move(file))
        , m_pixels(m_file->pos())
        , m_size(size)
    {
    }

    ImageFacts facts() const override
    {
        ImageFacts facts;
        facts.size = m_size;
        facts.depth = 32;
        facts.model = ColorModel::Rgb;
        return facts;
    }

    QImage decode(int longestSide) override
    {
        if (qint64(m_size.width()) * m_size.height() > mostPixels || !m_file->seek(m_pixels))
            return {};
        QImage image(m_size, QImage::Format_RGB32);
        if (image.isNull())
            return {};
        image.fill(Qt::black);
        QByteArray line(m_size.width() * 4, '\0');
        int y = 0;
        for (; y < m_size.height() && readLine(line); ++y)
            show(line, reinterpret_cast<QRgb *>(image.scanLine(y)));
        return y > 0 ? reducedTo(image, longestSide) : QImage();
    }

private:
    bool readLine(QByteArray &line)
    {
        const QByteArray head = m_file->peek(4);
        if (head.size() < 4)
            return false;
        const bool isPacked = head[0] == 2 && head[1] == 2
            && ByteReader(head.mid(2), ByteReader::BigEndian).u16() == m_size.width();
        if (!isPacked)
            return m_file->read(line.data(), line.size()) == line.size();
        m_file->skip(4);
        for (int value = 0; value < 4; ++value) {
            if (!readPacked(line.data() + value))
                return false;
        }
        return true;
    }

    bool readPacked(char *values)
    {
        constexpr int repeat = 128;
        for (int x = 0; x < m_size.width();) {
            char byte = 0;
            if (!m_file->getChar(&byte))
                return false;
            const int code = quint8(byte);
            int count = code > repeat ? code - repeat : code;
            if (count == 0 || x + count > m_size.width() || (code > repeat && !m_file->getChar(&byte)))
                return false;
            for (; count > 0; --count, ++x) {
                if (code <= repeat && !m_file->getChar(&byte))
                    return false;
                values[4 * x] = byte;
            }
        }
        return true;
    }

    static int shown(double light)
    {
        constexpr double gamma = 2.2;
        return int(std::lround(255 * std::pow(std::min(light, 1.0), 1 / gamma)));
    }

    static void show(const QByteArray &line, QRgb *pixels)
    {
        constexpr int exponentOfOne = 136; // 128 is the exponent's zero, plus 8 for values from 0 to 255
        const auto *values = reinterpret_cast<const quint8 *>(line.constData());
        for (qsizetype x = 0; x < line.size() / 4; ++x, values += 4) {
            const double scale = values[3] ? std::ldexp(1.0, values[3] - exponentOfOne) : 0;
            pixels[x] = qRgb(shown(values[0] * scale), shown(values[1] * scale), shown(values[2] * scale));
        }
    }

    const std::unique_ptr<QIODevice> m_file;
    const qint64 m_pixels; // position of the pixels
    const QSize m_size;
};
}

DecoderRef openRadiance(const ImageFile &file)
{
    constexpr int longestLine = 4096, mostLines = 1000;
    std::unique_ptr<QIODevice> device = file.device();
    if (!device)
        return nullptr;
    int lines = 0;
    while (++lines < mostLines && device->readLine(longestLine).trimmed().size() > 0) { }
    const QList<QByteArray> size = device->readLine(longestLine).simplified().split(' ');
    if (size.size() != 4 || !size[0].endsWith('Y') || !size[2].endsWith('X'))
        return nullptr;
    const QSize pixels(size[3].toInt(), size[1].toInt());
    const bool fits =
        !pixels.isEmpty() && pixels.width() <= largestRadianceSide && pixels.height() <= largestRadianceSide;
    return fits ? std::make_unique<RadianceDecoder>(std::move(device), pixels) : nullptr;
}

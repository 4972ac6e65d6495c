/*
 * Decodes pictures with QImageReader, whose format is recognized from the content and not from the
 * file name. openWithQt tests the file once and hands the device and the format to a QtDecoder.
 * Its methods share this one device and its position, so a new reading with Qt and the check for
 * cut-off files first go back to the start. Header readers supply the facts of JPEG, PNG and BMP
 * files; CMYK JPEGs and certain TIFF pictures are decoded without Qt.
 */
#include "core/formats/imagedata.h"
#include "metadata/images/cutoffjpeg.h"
#include "metadata/images/imageheaders.h"
#include "metadata/images/printcolors.h"
#include "metadata/images/tifflines.h"

#include <QImageReader>
#include <mutex>

namespace {
constexpr int largestPicture = 2048; // megabytes; Qt's default limit is too low for today's photos

class QtDecoder : public ImageDecoder {
public:
    QtDecoder(std::unique_ptr<QIODevice> file, const QByteArray &format)
        : m_file(std::move(file))
        , m_format(format)
    {
    }

    ImageFacts facts() const override
    {
        if (m_format == "jpeg")
            return jpegFacts(*m_file);
        if (m_format == "png")
            return pngFacts(*m_file);
        if (m_format == "bmp")
            return bmpFacts(*m_file);
        ImageFacts facts;
        QImageReader reader(m_file.get(), m_format);
        m_file->seek(0);
        goToLargest(reader);
        facts.size = reader.size();
        if (m_format != "tiff") { // TIFF tags are more exact
            facts.depth = 8;
            facts.model = ColorModel::Rgb;
        }
        return facts;
    }

    QImage decode(int longestSide) override
    {
        // A null picture means that no special decoder took the file, so Qt gets its turn.
        if (const QImage print = decodeWithoutQt(longestSide); !print.isNull())
            return reducedTo(print, longestSide);
        m_file->seek(0);
        QImageReader reader(m_file.get(), m_format);
        reader.setAutoTransform(false);
        goToLargest(reader);
        const QSize full = reader.size();
        // With a limit of 1500, a picture of 6000 x 4000 is read as 1500 x 1000. A very narrow
        // one, such as 10000 x 2 with a limit of 1000, would get a height of 0, so each side is
        // raised to at least 1.
        if (std::max(full.width(), full.height()) > longestSide) {
            const QSize scaled = full.scaled(longestSide, longestSide, Qt::KeepAspectRatio);
            reader.setScaledSize(scaled.expandedTo({1, 1}));
        }
        return reducedTo(reader.read(), longestSide);
    }

    bool isCutOff() const override
    {
        m_file->seek(0);
        return m_format == "jpeg" ? isCutOffJpeg(m_file->readAll())
                                  : m_format == "tiff" && isCutOffTiff(*m_file);
    }

private:
    QImage decodeWithoutQt(int longestSide) const
    {
        if (m_format == "jpeg" && facts().model == ColorModel::Cmyk)
            return decodeCmykJpeg(*m_file, longestSide);
        if (m_format != "tiff")
            return {};
        const QImage print = decodeCmykTiff(*m_file, longestSide);
        return print.isNull() ? decodeDeepPlanes(*m_file) : print;
    }

    // Icon files have the same picture in several sizes.
    void goToLargest(QImageReader &reader) const
    {
        if (m_format != "icns" && m_format != "ico")
            return;
        int largest = 0, largestWidth = 0;
        for (int i = 0; i < reader.imageCount(); ++i) {
            // Of several pictures with the same width, the first one wins.
            if (reader.jumpToImage(i) && reader.size().width() > largestWidth) {
                largest = i;
                largestWidth = reader.size().width();
            }
        }
        // The loop leaves the reader at the last picture, so it has to jump back.
        reader.jumpToImage(largest);
    }

    const std::unique_ptr<QIODevice> m_file;
    const QByteArray m_format;
};
}

DecoderRef openWithQt(const ImageFile &file)
{
    // These settings apply to the whole process, and pictures may be opened in several threads.
    static std::once_flag once;
    std::call_once(once, [] {
        QImageReader::setAllocationLimit(largestPicture);
        // Otherwise, libtiff would print a warning for each unknown tag to the main program's error output.
        TIFFSetWarningHandler(nullptr);
        TIFFSetErrorHandler(nullptr);
    });
    std::unique_ptr<QIODevice> device = file.device();
    if (!device)
        return nullptr;
    QImageReader reader(device.get());
    reader.setDecideFormatFromContent(true);
    if (!reader.canRead() || !isFormatOfPixels(reader.format()))
        return nullptr;
    const QByteArray format = reader.format();
    // Moving the pointer doesn't move the device itself, so the local reader can still refer to it
    // until it is destroyed.
    return std::make_unique<QtDecoder>(std::move(device), format);
}

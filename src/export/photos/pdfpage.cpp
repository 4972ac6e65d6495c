/*
 * Reads width, height and channels from a JPEG and builds a PDF around its unchanged bytes.
 * PdfWriter numbers the objects by the order of the calls, while pdfPageOfJpeg() writes the
 * references between them as fixed numbers. The order of its add() and addStream() calls must
 * therefore stay: catalog, page list, page, drawing commands and photo are 1 to 5, followed by the
 * optional profile and XMP.
 */
#include "export/photos/pdfpage.h"

#include "core/base/bytes.h"

#include <QList>
#include <optional>

namespace {
struct JpegFrame {
    int width = 0, height = 0, channels = 0;
};

// Reads the size from the segments of a JPEG. Each segment has 0xFF, a marker and a length that includes
// itself.
std::optional<JpegFrame> frameOf(const QByteArray &jpeg)
{
    ByteReader reader(jpeg, ByteReader::BigEndian);
    // The start marker 0xFFD8 has no length, unlike the segments read below.
    reader.skip(2);
    while (reader.ok()) {
        const quint16 mark = reader.u16(), length = reader.u16();
        constexpr quint16 baseline = 0xFFC0, progressive = 0xFFC2;
        if (mark == baseline || mark == progressive) {
            reader.skip(1); // bits per channel
            JpegFrame frame;
            frame.height = reader.u16();
            frame.width = reader.u16();
            frame.channels = reader.u8();
            return reader.ok() ? std::optional(frame) : std::nullopt;
        }
        // The length includes its own two bytes, which are already read, so 16 leaves 14 to skip.
        // qMax() keeps a length of 0 or 1 from becoming a huge unsigned number.
        reader.skip(quint64(qMax(0, length - 2)));
    }
    return {};
}

// Numbers PDF objects from 1 and records where each begins.
class PdfWriter {
public:
    void add(const QByteArray &object)
    {
        // Must come before the bytes are added. The size of the list is then this object's number,
        // so the first one gets 1.
        m_starts << m_bytes.size();
        m_bytes += QByteArray::number(m_starts.size()) + " 0 obj\n" + object + "\nendobj\n";
    }
    void addStream(const QByteArray &entries, const QByteArray &content)
    {
        add("<< " + entries + " /Length " + QByteArray::number(content.size()) + " >>\nstream\n" + content
            + "\nendstream");
    }
    QByteArray finish() const
    {
        // There is one more entry than objects, because entry 0 heads the list of free objects.
        // PDF requires 20 bytes per entry, hence the 10 digits and the space before the line
        // break.
        QByteArray table = "xref\n0 " + QByteArray::number(m_starts.size() + 1) + "\n0000000000 65535 f \n";
        for (const qsizetype start : m_starts)
            table += QByteArray::number(start).rightJustified(10, '0') + " 00000 n \n";
        return m_bytes + table + "trailer\n<< /Root 1 0 R /Size " + QByteArray::number(m_starts.size() + 1)
            + " >>\nstartxref\n" + QByteArray::number(m_bytes.size()) + "\n%%EOF\n";
    }

private:
    QByteArray m_bytes = "%PDF-1.5\n%\xE2\xE3\xCF\xD3\n"; // the second line marks the file as binary
    QList<qsizetype> m_starts;
};
}

QByteArray pdfPageOfJpeg(const QByteArray &jpeg, const QByteArray &iccProfile, const QByteArray &xmp)
{
    const std::optional<JpegFrame> frame = frameOf(jpeg);
    if (!frame || frame->width == 0 || frame->height == 0)
        return {};
    // One pixel becomes one point, unless the page would be larger than PDF readers allow.
    constexpr double largestPage = 14400;
    // A photo of 20000 x 10000 pixels gets the scale 0.72 and a page of 14400 x 7200 points, but
    // keeps its pixels.
    const double scale = qMin(1.0, largestPage / qMax(frame->width, frame->height));
    const QByteArray size =
        QByteArray::number(frame->width * scale) + ' ' + QByteArray::number(frame->height * scale);
    const QByteArray plainColors = frame->channels == 1 ? "/DeviceGray" : "/DeviceRGB";
    const bool hasProfile = !iccProfile.isEmpty();
    const QByteArray profileObject = "6 0 R", xmpObject = hasProfile ? "7 0 R" : "6 0 R";

    PdfWriter pdf;
    pdf.add("<< /Type /Catalog /Pages 2 0 R" + (xmp.isEmpty() ? "" : " /Metadata " + xmpObject) + " >>");
    pdf.add("<< /Type /Pages /Kids [3 0 R] /Count 1 >>");
    pdf.add("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 " + size
        + "] /Contents 4 0 R /Resources << /XObject << /Photo 5 0 R >> >> >>");
    // PDF draws an image into a unit square, so this matrix stretches it to the page: the size
    // 3000 2000 becomes 3000 0 0 2000 0 0 cm.
    pdf.addStream({}, "q " + QByteArray(size).replace(" ", " 0 0 ") + " 0 0 cm /Photo Do Q");
    pdf.addStream("/Type /XObject /Subtype /Image /Width " + QByteArray::number(frame->width) + " /Height "
            + QByteArray::number(frame->height) + " /BitsPerComponent 8 /Filter /DCTDecode /ColorSpace "
            + (hasProfile ? "[/ICCBased " + profileObject + ']' : plainColors),
        jpeg);
    if (hasProfile)
        pdf.addStream("/N " + QByteArray::number(frame->channels) + " /Alternate " + plainColors, iccProfile);
    if (!xmp.isEmpty())
        pdf.addStream("/Type /Metadata /Subtype /XML", xmp);
    return pdf.finish();
}

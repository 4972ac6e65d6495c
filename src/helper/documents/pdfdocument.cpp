/*
 * Wraps poppler to read a PDF document's page count, info entries and text, and the size and
 * picture of its first page. Both ways of opening silence poppler and then pass through the same
 * check, so an instance holds a document that was loaded and isn't locked. Pages are created for
 * one call and released at its end. A picture depends on the chosen box, the page's rotation and
 * its crop box, since the renderer counts pixels from the corner of the rotated crop box.
 */
#include "helper/documents/pdfdocument.h"

#include "core/files/fileengine.h"

#include <QRect>
#include <cmath>
#include <poppler/cpp/poppler-document.h>
#include <poppler/cpp/poppler-global.h>
#include <poppler/cpp/poppler-page-renderer.h>
#include <poppler/cpp/poppler-page.h>

namespace {
constexpr double pointsPerInch = 72;

using Page = std::unique_ptr<poppler::page>;

QString textOf(const poppler::ustring &text)
{
    return QString::fromUtf16(reinterpret_cast<const char16_t *>(text.data()), qsizetype(text.size()));
}

poppler::rectf boxOf(const poppler::page &page, PdfDocument::Box box)
{
    return page.page_rect(box == PdfDocument::Media ? poppler::media_box : poppler::art_box);
}

// Returns the position of the box, relative to the upper left corner of the rotated page's crop box.
QPointF offset(const poppler::page &page, const poppler::rectf &box)
{
    // If the box begins 10 points to the left of the crop box and ends 10 points above it, an
    // unrotated page gives (-10, -10), so rendering starts outside the crop box.
    const poppler::rectf clip = page.page_rect(poppler::crop_box);
    const double left = box.left() - clip.left(), right = clip.right() - box.right();
    const double low = box.top() - clip.top(), high = clip.bottom() - box.bottom(); // y grows upwards
    switch (page.orientation()) {
    case poppler::page::landscape:
        // After a clockwise quarter turn, the page's lower edge is on the left and its left edge
        // at the top.
        return {low, left};
    case poppler::page::upside_down:
        return {right, low};
    case poppler::page::seascape:
        return {high, right};
    default:
        return {left, high};
    }
}

bool isTurnedSideways(const poppler::page &page)
{
    return page.orientation() == poppler::page::landscape || page.orientation() == poppler::page::seascape;
}

QImage imageOf(const poppler::image &image)
{
    if (!image.is_valid())
        return {};
    // This QImage only refers to poppler's pixels. The copy keeps them after the poppler image is
    // destroyed.
    return QImage(reinterpret_cast<const uchar *>(image.const_data()), image.width(), image.height(),
        image.bytes_per_row(), QImage::Format_RGB32)
        .copy();
}
}

PdfDocument::PdfDocument(std::unique_ptr<poppler::document> document)
    : m_document(std::move(document))
{
}

// Defined here because unique_ptr needs the complete poppler::document to delete it.
PdfDocument::~PdfDocument() = default;

std::unique_ptr<PdfDocument> PdfDocument::usable(poppler::document *document)
{
    // Takes ownership first, so that a locked document is deleted on return.
    std::unique_ptr<poppler::document> owned(document);
    if (!owned || owned->is_locked())
        return nullptr;
    return std::unique_ptr<PdfDocument>(new PdfDocument(std::move(owned)));
}

static void keepQuiet()
{
    // This applies to the whole process and must precede loading, which can already report errors.
    poppler::set_debug_error_function([](const std::string &, void *) {}, nullptr);
}

std::unique_ptr<PdfDocument> PdfDocument::open(const QString &path)
{
    keepQuiet();
    return usable(poppler::document::load_from_file(fileSystemPath(path).toStdString()));
}

std::unique_ptr<PdfDocument> PdfDocument::read(const QByteArray &document)
{
    keepQuiet();
    poppler::byte_array bytes(document.begin(), document.end());
    return usable(poppler::document::load_from_data(&bytes));
}

int PdfDocument::pages() const
{
    return m_document->pages();
}

QString PdfDocument::info(const std::string &key) const
{
    return textOf(m_document->info_key(key));
}

QString PdfDocument::text(int page) const
{
    const Page found(m_document->create_page(page));
    // The empty rectangle selects the whole page.
    return found ? textOf(found->text({}, poppler::page::non_raw_non_physical_layout)) : QString();
}

QSizeF PdfDocument::size(Box box) const
{
    const Page page(m_document->create_page(0));
    if (!page)
        return {};
    const poppler::rectf rect = boxOf(*page, box);
    return {rect.width(), rect.height()};
}

QImage PdfDocument::picture(Box box, int longestSide) const
{
    const Page page(m_document->create_page(0));
    if (!page || longestSide <= 0)
        return {};
    const poppler::rectf rect = boxOf(*page, box);
    QSizeF size(rect.width(), rect.height());
    // Written as a negation so that NaN is rejected too.
    if (!(size.width() > 0 && size.height() > 0))
        return {};
    if (isTurnedSideways(*page))
        size.transpose();
    // A page of 595 x 842 points and a longestSide of 512 give the scale 0.608 and 362 x 512
    // pixels. Small pages aren't enlarged, and very narrow ones keep at least one pixel.
    const double scale = std::min(1.0, longestSide / std::max(size.width(), size.height()));
    const QSize pixels(std::max(1, int(std::lround(size.width() * scale))),
        std::max(1, int(std::lround(size.height() * scale))));
    const QPoint corner = (offset(*page, rect) * scale).toPoint();

    poppler::page_renderer renderer;
    renderer.set_render_hint(poppler::page_renderer::antialiasing);
    renderer.set_render_hint(poppler::page_renderer::text_antialiasing);
    // At 72 dpi a point is one pixel, so this resolution matches the scaled corner and size.
    const double resolution = pointsPerInch * scale;
    return imageOf(renderer.render_page(
        page.get(), resolution, resolution, corner.x(), corner.y(), pixels.width(), pixels.height()));
}

/*
 * Divides a bar among the parts of a catalog by their bytes and puts a legend with colored dots
 * under it. The constructor does the measuring: it fixes the total that the full width stands for
 * and places the legend entries. paint() and findKindAt() then read those same rectangles, so a
 * click finds the entry that people see. A new size or new statistics need a new object.
 */
#include "controls/displays/fillbar.h"

#include "controls/displays/displays.texts.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "core/text/textformats.h"

#include <QFontMetrics>
#include <QPainter>

static constexpr int fillBarHeight = 10;
static constexpr int legendGap = 4; // below the bar
static constexpr int legendDot = 14, legendSpacing = 14;

KVFillBarView::KVFillBarView(const QRect &area, const QFont &font, const tmCatalogStatsRecord &statistics,
    std::optional<quint64> sizeOfVolume)
    : m_area(area)
    , m_font(font)
    , m_parts{
          {Text::Videos(), QColor(0xf8e864), FindFileKind::Movie, statistics.sizeOfVideos},
          {Text::Photos(), QColor(0xde53e7), FindFileKind::Photo, statistics.sizeOfPhotos},
          {Text::Songs(), QColor(0xf78c65), FindFileKind::Song, statistics.sizeOfSongs},
          {Text::OtherFiles(), QColor(0x67a7f8), FindFileKind::Document,
              statistics.sizeOfOtherFiles + statistics.sizeOfArchives + statistics.sizeOfPDFs},
      }
{
    // Apps and backup have no part of their own. Their share of the total stays in the ground
    // color at the right end of the bar.
    double files = double(statistics.sizeOfApps) + double(statistics.sizeOfBackup);
    for (const Part &part : std::as_const(m_parts))
        files += double(part.bytes);
    // Cloud stores and imported lists have no volume size.
    m_total = sizeOfVolume.value_or(0) ? double(*sizeOfVolume) : files;
    layOutLegend();
}

// In a narrow row it shows sizes rather than titles, because the colors in the bar already tell the kinds
// apart.
void KVFillBarView::layOutLegend()
{
    const QFontMetrics metrics(m_font);
    // The first pass tries titles with sizes and returns if they fit. The second pass overwrites
    // the texts and rectangles with sizes alone.
    for (const bool hasTitles : {true, false}) {
        int x = m_area.x();
        for (Part &part : m_parts) {
            const QString size = PMRStringMakeSizeString(part.bytes);
            part.text = hasTitles ? part.title + ' ' + size : size;
            const int width = legendDot + metrics.horizontalAdvance(part.text);
            part.legend = {x, barRect().bottom() + 1 + legendGap, width, metrics.height()};
            x += width + legendSpacing;
        }
        // Takes off the spacing after the last entry. QRect::right() is one less than the real
        // edge: an area at x 0 with width 300 has right() 299, and a legend that ends at 300 still
        // fits.
        if (x - legendSpacing <= m_area.right() + 1)
            return;
    }
    // Reached only if even the sizes are too wide. An entry that sticks out gets an empty
    // rectangle, which paint() skips and which contains no point for findKindAt().
    for (Part &part : m_parts) {
        if (!m_area.contains(part.legend))
            part.legend = {};
    }
}

QRect KVFillBarView::barRect() const
{
    return {m_area.topLeft(), QSize(m_area.width(), fillBarHeight)};
}

std::optional<qint16> KVFillBarView::findKindAt(const QPoint &point) const
{
    const auto part =
        std::ranges::find_if(m_parts, [&](const Part &each) { return each.legend.contains(point); });
    return part != m_parts.end() ? std::optional(part->findFileKind) : std::nullopt;
}

void KVFillBarView::paint(QPainter &painter, const QColor &ground, const QColor &text) const
{
    // The segments are painted with a brush that fills the rounded shape, because clipping would leave jagged
    // corners.
    const QRect bar = barRect();
    // The strip is one pixel high, and the brush repeats it down the bar. An image of width 0
    // would be null and couldn't be painted on.
    QImage segments(qMax(1, bar.width()), 1, QImage::Format_RGB32);
    segments.fill(ground);
    QPainter strip(&segments);
    double left = 0;
    for (const Part &part : m_parts) {
        // Parts that add up to more than the volume are cut off at the right end. The 1.0 prevents
        // a division by zero in an empty catalog.
        const double wide = qMin(bar.width() * double(part.bytes) / qMax(m_total, 1.0), bar.width() - left);
        // Rounds the edges and not the widths, so that neighbors meet without a gap. Two parts of
        // 10.4 pixels get the edges 0, 10 and 21.
        strip.fillRect(qRound(left), 0, qRound(left + wide) - qRound(left), 1, part.color);
        left += wide;
    }
    strip.end();

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KVAppearance::singleton().buttonBorderColor());
    painter.setBrush(QBrush(segments));
    // Without this the strip would start at the painter's origin, and the colors would be shifted
    // in a bar that begins elsewhere.
    painter.setBrushOrigin(bar.topLeft());
    constexpr double radius = fillBarHeight / 2.0 - 0.5;
    painter.drawRoundedRect(QRectF(bar).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);

    painter.setFont(m_font);
    painter.setPen(text);
    for (const Part &part : m_parts) {
        if (part.legend.isEmpty())
            continue;
        drawLabelDot(painter, QRectF(part.legend.x(), part.legend.y(), 9, part.legend.height()), part.color);
        painter.drawText(
            part.legend.adjusted(legendDot, 0, 0, 0), Qt::TextDontClip | Qt::TextSingleLine, part.text);
    }
    painter.restore();
}

/*
 * Paints one cell at a time, from the background through the texts and the picture to the marks on
 * top of it. The metrics say where each part belongs, and the data source is asked for texts,
 * pictures, badges and ratings while the cell is drawn. drawPicture() hands the rectangle it
 * really used to drawMarks(), since a picture can be smaller than its room. Each step sets the
 * font, pen or brush it needs on the shared painter and doesn't restore them, so no step may rely
 * on what an earlier one left behind.
 */
#include "controls/iconview/iconcellpainter.h"

#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"

#include <QPainter>
#include <QTextLayout>

static constexpr double cardRadius = 8;
static constexpr int textMargin = 3;
static constexpr int narrowestIconWithShadow = 26;

QFont IconCellStyle::nameFont() const
{
    QFont result = font;
    // Qt accepts only pixel sizes above 0.
    result.setPixelSize(std::max(metrics.fontSize, 1));
    return result;
}

QFont IconCellStyle::annotationFont() const
{
    QFont result = font;
    // Two pixels smaller than the name, but at least 9: a font size of 14 gives 12, and 10 gives
    // 9.
    result.setPixelSize(std::max(metrics.fontSize - 2, 9));
    return result;
}

// The style and its metrics are kept as references, so they must outlive this object. The fonts
// are created once here and not for each cell, so a later change of the font size in the style
// wouldn't reach them.
IconCellPainter::IconCellPainter(QPainter &painter, const IconCellStyle &style,
    MVXIconViewDataSourceProtocol &source, const MVXIconViewDelegateProtocol *delegate, double scale)
    : m_painter(painter)
    , m_style(style)
    , m_metrics(style.metrics)
    , m_source(source)
    , m_delegate(delegate)
    , m_scale(scale)
    , m_nameFont(style.nameFont())
    , m_annotationFont(style.annotationFont())
{
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
}

void IconCellPainter::drawItem(int index, const QRect &cell, const IconCellState &state)
{
    const QColor label = m_delegate ? m_delegate->getLabelColorForItemAtIndex(index) : QColor();
    // Annotations get the stronger text color in cells with a selection or label. A dragged item
    // counts as selected here.
    const bool standsOut = state.selection != IconCellState::Selection::None || label.isValid();
    drawGround(cell, state);
    if (m_metrics.drawsName && !state.isBeingRenamed)
        drawName(index, cell, label);
    drawAnnotations(index, cell, standsOut ? m_style.textColor : m_style.textAuxColor);
    // The picture is drawn first, as the argument of drawMarks(), so the marks end up on top of
    // it.
    drawMarks(index, cell, drawPicture(index, cell));
    // The label color is normally the background of the name. Without a name, a dot in the lower
    // right corner of the icon area shows it.
    if (!m_metrics.drawsName && label.isValid())
        drawLabelDot(
            m_painter, QRect(cell.right() - 14, m_metrics.iconRect(cell).bottom() - 14, 10, 10), label);
    if (state.showsQuickEdit)
        drawQuickEditAnchor(m_painter, m_metrics.quickEditRect(cell));
}

void IconCellPainter::drawGround(const QRect &cell, const IconCellState &state)
{
    using Selection = IconCellState::Selection;
    // Selection::Dragged gets the weaker fill of an inactive selection, but no frame of its own.
    const bool isSelected = state.selection != Selection::None;
    const bool isActive = state.selection == Selection::Active;
    if (!isSelected && !m_style.drawsCards)
        return;
    const QColor fill = isSelected ? withAlpha(m_style.accentColor, isActive ? 0.26 : 0.14)
                                   : withAlpha(m_style.textColor, state.isUnderPointer ? 0.11 : 0.05);
    const double frame = state.isDropTarget      ? 3
        : isActive                               ? 2
        : state.selection == Selection::Inactive ? 1
                                                 : 0;
    m_painter.setBrush(fill);
    m_painter.setPen(frame > 0 ? QPen(m_style.accentColor, frame) : Qt::NoPen);
    // A pen paints half of its width on each side of the outline. Moving the outline inward by
    // that half keeps the frame within the cell: a frame of 3 is inset by 1.5, and its radius
    // becomes 6.5.
    const double inset = frame / 2;
    m_painter.drawRoundedRect(
        QRectF(cell).adjusted(inset, inset, -inset, -inset), cardRadius - inset, cardRadius - inset);
}

// File names and annotations can contain line breaks and tabs.
static QString inOneLine(const QString &text)
{
    // The text is shortened first, so the replacements don't have to go through a very long one.
    return text.left(longestTextOfCell).replace('\n', ' ').replace('\r', ' ').replace('\t', ' ');
}

static void drawElided(QPainter &painter, const QRect &rect, const QString &text, Qt::TextElideMode mode)
{
    const QRect room = rect.adjusted(textMargin, 0, -textMargin, 0);
    // The text already fits the width. Without TextDontClip, letters taller than the rectangle
    // would lose their edges.
    painter.drawText(
        room, Qt::AlignCenter | Qt::TextDontClip, painter.fontMetrics().elidedText(text, mode, room.width()));
}

QString withoutLastValues(const QString &text, const QFontMetrics &metrics, int width)
{
    // Limits the work, since each attempt is measured and items can have hundreds of keywords.
    constexpr qsizetype mostValues = 20;
    static const QString separator = ", ";
    const QStringList values = text.split(separator);
    QString shown = text;
    // "f5.6, 107mm, 1/80s, ISO400" is tried whole, then as "f5.6, 107mm, 1/80s …", and so on down
    // to "f5.6 …". The first value always stays, even if it's too wide, and so does a text with
    // just one value; the caller must still elide the result. A list of 30 values that doesn't fit
    // goes straight to the first 20.
    for (qsizetype kept = std::min(values.size() - 1, mostValues);
         kept > 0 && metrics.horizontalAdvance(shown) > width; --kept)
        shown = values.first(kept).join(separator) + " …";
    return shown;
}

// Text that doesn't fit is cut off at the end of the last line.
static void drawWrapped(QPainter &painter, const QRect &rect, const QString &text, int lines)
{
    QTextLayout layout(text, painter.font(), painter.device());
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    // The height is divided before the loop counts `lines` down, so `lines` must not be 0 on
    // entry. Three lines in a height of 46 get 15 each.
    QRect lineRect(rect.topLeft(), QSize(rect.width(), rect.height() / lines));
    for (QTextLine line; lines > 0 && (line = layout.createLine()).isValid(); --lines) {
        // The width must be set before textLength() is read, because it decides where the line
        // breaks. It's the same width that drawElided() has after its margins.
        line.setLineWidth(rect.width() - 2 * textMargin);
        // The last permitted line takes all the remaining text, so that drawElided() sees that
        // it's too long and adds the ellipsis. Earlier lines take just their own part.
        const QString part = text.mid(line.textStart(), lines > 1 ? line.textLength() : -1);
        drawElided(painter, lineRect, part.trimmed(), Qt::ElideRight);
        lineRect.translate(0, lineRect.height());
    }
    layout.endLayout();
}

void IconCellPainter::drawName(int index, const QRect &cell, const QColor &label)
{
    const QRect rect = m_metrics.nameRect(cell);
    if (label.isValid())
        drawColorLabel(m_painter, rect, label);
    m_painter.setFont(m_nameFont);
    // The label is drawn behind the name, so the text color has to contrast with it and not with
    // the cell.
    m_painter.setPen(label.isValid() ? textColorOnLabel(label) : m_style.textColor);
    drawElided(m_painter, rect, inOneLine(m_source.nameOfItemAtIndex(index)), Qt::ElideMiddle);
}

void IconCellPainter::drawAnnotations(int index, const QRect &cell, const QColor &color)
{
    m_painter.setFont(m_annotationFont);
    m_painter.setPen(color);
    for (int annotation = 0; annotation < m_metrics.annotationLines.size(); ++annotation) {
        // The data source counts annotations from 1, the metrics from 0.
        const QString text = inOneLine(m_source.annotationOfItemAtIndex(index, annotation + 1));
        const QRect rect = m_metrics.annotationRect(cell, annotation);
        if (const int lines = m_metrics.annotationLines[annotation]; lines > 1)
            drawWrapped(m_painter, rect, text, lines);
        else
            drawElided(m_painter, rect,
                withoutLastValues(text, m_painter.fontMetrics(), rect.width() - 2 * textMargin),
                Qt::ElideRight);
    }
}

QRectF pictureRectIn(const QRect &room, const QPixmap &pixmap, double scale)
{
    const QSizeF natural = pixmap.deviceIndependentSize();
    const QSizeF fitted = natural.scaled(room.size(), Qt::KeepAspectRatio);
    // Compares the longer sides. In a room of 118 by 100, a picture of 300 by 200 would shrink by
    // 182 and is scaled. One of 119 by 79 would shrink by just 1, which can come from rounding,
    // and keeps its size. A positive value means that the picture is smaller than the room, and it
    // isn't enlarged.
    const double growth =
        std::max(fitted.width(), fitted.height()) - std::max(natural.width(), natural.height());
    QRectF rect(QPointF(), growth >= -1 ? natural : fitted);
    rect.moveCenter(QRectF(room).center());
    // Centering can end between two pixels, which would blur the picture. At scale 2, a left edge
    // of 10.3 becomes 20.6, is rounded to 21 and ends up at 10.5.
    rect.moveTopLeft(QPointF((rect.topLeft() * scale).toPoint()) / scale);
    return rect;
}

QRect IconCellPainter::drawPicture(int index, const QRect &cell)
{
    const QRect room = m_metrics.pictureRect(cell);
    // With no space or no picture, the room itself is returned, so that drawMarks() can still
    // place stars and badges.
    if (room.isEmpty())
        return room;
    const auto [pixmap, isPhoto] = m_source.iconOfItemAtIndex(index, room.size(), m_scale);
    if (pixmap.isNull())
        return room;

    const QRectF rect = pictureRectIn(room, pixmap, m_scale);
    // Icons that aren't photos can have any outline, which a rectangular shadow wouldn't follow.
    const bool isRaised =
        isPhoto && m_style.allowsShadow && m_metrics.iconRect(cell).width() >= narrowestIconWithShadow;
    if (isRaised)
        drawShadow(rect);
    m_painter.setBrush(Qt::NoBrush); // a printer would apply its transparency to the picture
    m_painter.drawPixmap(rect, pixmap, pixmap.rect());
    return rect.toRect();
}

// Draws rings that fade toward the outside. The innermost ring is the thin line that separates a white
// picture from a white background.
void IconCellPainter::drawShadow(const QRectF &picture)
{
    static constexpr struct {
        double spread, drop, alpha;
    } rings[] = {{3, 1, 0.03}, {2, 1, 0.05}, {1, 1, 0.08}, {1, 0, 0.10}};
    // The rings overlap and their alphas add up: beside the picture all four are on top of each
    // other, three points away there is only the first. The drop moves a ring down, so the first
    // one reaches 2 points above the picture and 4 below it.
    for (const auto &[spread, drop, alpha] : rings) {
        const QRectF outer = picture.adjusted(-spread, drop - spread, spread, drop + spread);
        const QColor color = withAlpha(Qt::black, alpha);
        // Four strips surround the picture and leave out its own area. Otherwise the shadow would
        // show through transparent pictures.
        m_painter.fillRect(QRectF(outer.topLeft(), QPointF(outer.right(), picture.top())), color);
        m_painter.fillRect(QRectF(QPointF(outer.left(), picture.bottom()), outer.bottomRight()), color);
        m_painter.fillRect(QRectF(QPointF(outer.left(), picture.top()), picture.bottomLeft()), color);
        m_painter.fillRect(QRectF(picture.topRight(), QPointF(outer.right(), picture.bottom())), color);
    }
}

// Each has its own background, since pictures can have any color.
void IconCellPainter::drawMarks(int index, const QRect &cell, const QRect &picture)
{
    const auto drawPlate = [this](const QRect &mark) {
        const QRect plate = mark.adjusted(-2, -2, 2, 2);
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(withAlpha(KVAppearance::singleton().windowBackgroundColor(), 0.85));
        // Half the height as radius makes the ends round, so the plate of a square badge is a
        // circle.
        m_painter.drawRoundedRect(plate, plate.height() / 2.0, plate.height() / 2.0);
    };
    const auto drawBadge = [&](const QIcon &badge, Qt::Alignment side) {
        // The rectangle is empty in small cells, and then the plate must be left out too.
        if (const QRect rect = m_metrics.badgeRect(cell, picture, side); !badge.isNull() && !rect.isEmpty()) {
            drawPlate(rect);
            badge.paint(&m_painter, rect);
        }
    };
    drawBadge(m_source.badgeForItemAtIndex(index), Qt::AlignRight);
    drawBadge(m_source.secondBadgeForItemAtIndex(index), Qt::AlignLeft);
    // The source isn't asked for ratings unless they are shown, and 0 stars get no plate.
    if (const int rating = m_metrics.showsRatings ? m_source.ratingForItemAt(index) : 0; rating > 0) {
        const QRect stars = m_metrics.ratingRect(cell, picture);
        drawPlate(stars);
        drawRating(m_painter, rating, stars);
    }
}

void drawQuickEditAnchor(QPainter &painter, const QRect &rect)
{
    const KVAppearance &appearance = KVAppearance::singleton();
    drawColorLabel(painter, rect, withAlpha(appearance.windowBackgroundColor(), 0.85));
    appearance.coloredImageNamed("QEAnchor").paint(&painter, rect.adjusted(2, 2, -2, -2));
}

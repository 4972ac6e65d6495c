/*
 * Works out where each field of a row goes, and paints the row from that. A Layout is built afresh
 * for each call from the row's rectangle, the font and the item, and painting, hit testing and
 * field rectangles share it, so a click meets what was drawn. paint() draws the picture, the name
 * line with badges and stars, the remaining fields, and last a catalog's bar, for which rectOf()
 * leaves two lines empty.
 */
#include "browser/details/detailscell.h"

#include "browser/details/detailsmodel.h"
#include "browser/navigation/browserprefs.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/statisticsgenerator.h"
#include "controls/iconview/itempictures.h"
#include "controls/look/itemicons.h"
#include "controls/look/itempainting.h"
#include "core/values/datedetail.h"

#include <QFontMetrics>
#include <QPainter>

static constexpr int linesOfRow = 4;
static constexpr int rowMargin = 8, gapBetweenColumns = 14;
static constexpr int markSide = 14, markGap = 6;
static constexpr int gapBeforeStars = 12;
static constexpr double pictureProportion = 4.0 / 3;

static int lineHeight(const QFont &font)
{
    return QFontMetrics(font).height() + 3;
}

static bool isEmphasized(const QStyleOptionViewItem &option)
{
    return option.state.testFlags(QStyle::State_Selected | QStyle::State_Active);
}

// The positions of the fields in a row.
class DetailsCell::Layout {
public:
    Layout(const QStyleOptionViewItem &option, const DetailsModel &model, const QModelIndex &row);

    QRect rectOf(int column) const;
    QRect markRect(int mark) const; // counted from the right
    QRect fillBarRect() const { return line(m_main, 2).united(line(m_main, 3)); }

    QList<QIcon> marks;

private:
    QRect line(const QRect &column, int number) const
    {
        return {column.x(), column.y() + number * m_lineHeight, column.width(), m_lineHeight};
    }
    // The star width is cut to a whole number and then raised by 1 so that the stars fit. If
    // ratingWidth() gives 60.4, the field is 12 + 60 + 1 = 73 wide, and starsRect() takes the 12
    // off again.
    int widthOfRating() const
    {
        return m_hasRating ? gapBeforeStars + int(ratingWidth(m_starHeight)) + 1 : 0;
    }

    const int m_lineHeight, m_starHeight, m_sizeWidth;
    const bool m_hasRating, m_isCatalog;
    QRect m_main, m_annotations;
    int m_annotationColumns = 0;
};

// With the geotag preference off, an item that has a geotag loses its first badge. Null icons are
// removed because the name gives up 20 pixels for each mark in the list.
static QList<QIcon> marksOf(const VextalItem &item)
{
    QList<QIcon> marks;
    if (Prefs::iconViewGeotags.get() || !item.hasGeotag())
        marks << badgeForItem(item);
    marks << secondBadgeForItem(item);
    marks.removeIf([](const QIcon &mark) { return mark.isNull(); });
    return marks;
}

DetailsCell::Layout::Layout(
    const QStyleOptionViewItem &option, const DetailsModel &model, const QModelIndex &row)
    : marks(marksOf(*model.itemAt(row)))
    , m_lineHeight(lineHeight(option.font))
    , m_starHeight(QFontInfo(option.font).pixelSize())
    , m_sizeWidth(QFontMetrics(option.font).horizontalAdvance("000.00 MB") + gapBetweenColumns)
    , m_hasRating(row.siblingAtColumn(DetailsModel::Rating).data().isValid())
    , m_isCatalog(showsCatalog(*model.itemAt(row)))
{
    // In a row 92 high and 600 wide at x = 0, the picture covers x = 8 to 108, so the texts start
    // at 108 + 1 + 14 = 123 and are 600 - 123 - 8 = 469 wide.
    const QRect texts = option.rect.adjusted(
        pictureRect(option.rect).right() + 1 - option.rect.x() + gapBetweenColumns, rowMargin, -rowMargin, 0);
    // Rounds up to full columns: 4 annotations need (4 + 3) / 4 = 1, and 5 need 2. The table of
    // shares ends at two columns, so annotationsOf() must not return more than 8. Of 469 pixels,
    // one column leaves the main fields 281, and two leave 234.
    m_annotationColumns = (model.annotationsOf(*model.itemAt(row)) + linesOfRow - 1) / linesOfRow;
    static constexpr double shares[] = {1, 0.6, 0.5};
    m_main = texts;
    m_main.setWidth(int(texts.width() * shares[m_annotationColumns]));
    m_annotations = texts.adjusted(m_main.width(), 0, 0, 0);
}

// An empty rectangle means that the row doesn't show the field; paint() skips it, and fieldAt()
// can't hit it.
QRect DetailsCell::Layout::rectOf(int column) const
{
    const QRect first = line(m_main, 0), second = line(m_main, 1);
    const int dateWidth = (second.width() - m_sizeWidth) / 2;
    switch (column) {
    case DetailsModel::Name:
        return first.adjusted(0, 0, -widthOfRating() - int(marks.size()) * (markSide + markGap), 0);
    case DetailsModel::Rating:
        return first.adjusted(first.width() - widthOfRating(), 0, 0, 0);
    case DetailsModel::Size:
        return {second.topLeft(), QSize(m_sizeWidth, m_lineHeight)};
    case DetailsModel::Created:
    case DetailsModel::Modified:
        return {second.x() + m_sizeWidth + (column == DetailsModel::Modified ? dateWidth : 0), second.y(),
            dateWidth, m_lineHeight};
    case DetailsModel::MediaInfo:
    case DetailsModel::Comment:
        return m_isCatalog ? QRect() : line(m_main, column == DetailsModel::MediaInfo ? 2 : 3);
    default:
        const int place = column - DetailsModel::FirstAnnotation;
        // Without annotation columns, this returns for place 0 and up, which keeps the division
        // below from dividing by zero.
        if (place >= m_annotationColumns * linesOfRow)
            return {};
        const int width = m_annotations.width() / m_annotationColumns;
        const QRect block = m_annotations.adjusted(place / linesOfRow * width, 0, 0, 0);
        return line({block.topLeft(), QSize(width, block.height())}, place % linesOfRow)
            .adjusted(gapBetweenColumns, 0, 0, 0);
    }
}

// Marks run leftward from the rating in steps of 20. If the line ends at 592 and the rating takes
// 73, mark 0 starts at 505 and mark 1 at 485; rectOf() ends the name at 479, which leaves one gap
// before the marks.
QRect DetailsCell::Layout::markRect(int mark) const
{
    const QRect first = line(m_main, 0);
    const int right = first.right() + 1 - widthOfRating() - mark * (markSide + markGap);
    return {right - markSide, first.y() + (first.height() - markSide) / 2, markSide, markSide};
}

DetailsCell::DetailsCell(const DetailsModel &model, ItemPictures *pictures, QObject *parent)
    : QSRPlainTextCell(parent)
    , m_model(model)
    , m_pictures(pictures)
{
}

// Depends on the font alone, so rows are equally high whatever they show. A font height of 16
// gives lines of 19 and rows of 4 * 19 + 2 * 8 = 92.
int DetailsCell::heightOfRow(const QFont &font) const
{
    return linesOfRow * lineHeight(font) + 2 * rowMargin;
}

QSize DetailsCell::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &) const
{
    return {0, heightOfRow(option.font)};
}

QRect DetailsCell::pictureRect(const QRect &row)
{
    const int height = row.height() - 2 * rowMargin;
    return {row.x() + rowMargin, row.y() + rowMargin, int(height * pictureProportion), height};
}

// Undoes widthOfRating() and finds the star height from the width, which relies on ratingWidth()
// growing in proportion to the height. QRect::center() rounds down, so 0.5 is added: a field at y
// = 8 with height 19 has its center at 17, but its middle at 17.5.
QRectF DetailsCell::starsRect(const QRect &ratingField)
{
    const double width = ratingField.width() - gapBeforeStars, height = width / ratingWidth(1);
    return {
        double(ratingField.x() + gapBeforeStars), ratingField.center().y() + 0.5 - height / 2, width, height};
}

QRect DetailsCell::titleRect(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return index.column() == DetailsModel::Name ? fieldRect(option, index) : option.rect;
}

QRect DetailsCell::fieldRect(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return Layout(option, m_model, index).rectOf(index.column());
}

// Points on the picture, the badges, the margins or a catalog's bar lie in no field, so the loop
// runs out and gives Ground.
int DetailsCell::fieldAt(
    const QStyleOptionViewItem &option, const QModelIndex &row, const QPoint &point) const
{
    const Layout layout(option, m_model, row);
    int column = DetailsModel::Name;
    while (column < DetailsModel::Ground && !layout.rectOf(column).contains(point))
        ++column;
    return column;
}

static std::optional<KVFillBarView> fillBarOf(
    const VextalItem &item, const QRect &room, const QStyleOptionViewItem &option)
{
    tmCatalogStatsRecord statistics;
    const quint32 catalog = item.realToken().catID;
    // The kind of item is checked first, so that statistics are requested just for catalogs. A
    // result other than Ok means no bar.
    if (!showsCatalog(item)
        || dbCatalogGenerateStatistics(catalog, &statistics, Counting::InBackground) != Result::Ok)
        return {};
    QFont small = option.font;
    small.setPixelSize(std::max(QFontInfo(small).pixelSize() - 2, 9));
    return KVFillBarView(room.adjusted(0, 3, 0, 0), small, statistics,
        dbGetCatalogIsJustFolder(catalog) ? std::nullopt : item.CATVolSize());
}

std::optional<KVFillBarView> DetailsCell::fillBar(
    const QStyleOptionViewItem &option, const QModelIndex &row) const
{
    return fillBarOf(*m_model.itemAt(row), Layout(option, m_model, row).fillBarRect(), option);
}

void DetailsCell::drawPicture(QPainter &painter, const QRect &room, const VextalItem &item) const
{
    const double scale = painter.device()->devicePixelRatioF();
    constexpr double scaleOnPaper = 3;
    ItemPictures::draw(painter, room,
        m_pictures ? m_pictures->pictureOf(item, room.size(), scale)
                   : ItemPictures::pictureNow(item, room.size(), scaleOnPaper),
        scale);
}

void DetailsCell::drawName(
    QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &row, const Layout &layout) const
{
    QFont bold = option.font;
    bold.setBold(true);
    const QRect rect = layout.rectOf(DetailsModel::Name);
    const QString name = textToDraw(row.data(), bold, rect.width());
    QColor color = option.palette.color(QPalette::Text);
    if (const auto label = row.data(Qt::BackgroundRole).value<QColor>(); label.isValid()) {
        // The label reaches 5 pixels past the text on both sides, which still fits into the gap of
        // 6 before the marks. A long name is capped at the width of its field.
        const int width = std::min(QFontMetrics(bold).horizontalAdvance(name), rect.width());
        drawColorLabel(painter, QRect(rect.x() - 5, rect.y(), width + 10, rect.height()), label);
        color = textColorOnLabel(label);
    }
    drawTitle(painter, rect, name, bold, color);

    for (int mark = 0; mark < layout.marks.size(); ++mark)
        layout.marks[mark].paint(&painter, layout.markRect(mark), Qt::AlignCenter,
            isEmphasized(option) ? QIcon::Selected : QIcon::Normal);
    if (const QVariant rating = row.siblingAtColumn(DetailsModel::Rating).data(); rating.isValid())
        drawRating(painter, rating.toInt(), starsRect(layout.rectOf(DetailsModel::Rating)),
            isEmphasized(option) ? option.palette.color(QPalette::Text) : QColor());
}

// Shows the date in as much detail as there is room for, with its title if that fits, too. Without enough
// room it shows nothing, because part of a date would be a different date.
static QString dateIn(int width, const QFontMetrics &metrics, const QString &title, const QDateTime &date)
{
    const QString choices[] = {title + ' ' + dateWithDetail(date, 0), title + ' ' + dateWithDetail(date, 1),
        dateWithDetail(date, 1), dateWithDetail(date, 2)};
    const auto fits = [&](const QString &text) { return metrics.horizontalAdvance(text) <= width; };
    const auto chosen = std::ranges::find_if(choices, fits);
    return chosen != std::end(choices) ? *chosen : QString();
}

void DetailsCell::drawValue(
    QPainter &painter, const QStyleOptionViewItem &option, const QModelIndex &field, const QRect &rect) const
{
    const QVariant value = field.data();
    const int column = field.column();
    const bool isDate = value.typeId() == QMetaType::QDateTime;
    const QDateTime date = value.toDateTime();
    // A date keeps a gap to its neighbor and was chosen to fit, so elidedText() below has nothing
    // to shorten. An invalid date shows nothing.
    const QString text = !isDate ? textToDraw(value, option.font, rect.width())
        : date.isValid()         ? dateIn(rect.width() - gapBetweenColumns, QFontMetrics(option.font),
                      m_model.headerData(column, Qt::Horizontal).toString(), date)
                                 : QString();
    const auto own = field.data(Qt::ForegroundRole).value<QColor>();
    // Columns up to the media information are faint; the comment and annotations aren't. On an
    // emphasized row, the field's own color gives way to the palette's.
    const bool isFaint = column < DetailsModel::Comment && !isEmphasized(option);
    const QColor color = option.palette.color(isFaint ? QPalette::PlaceholderText : QPalette::Text);
    drawTitle(painter, rect, QFontMetrics(option.font).elidedText(text, Qt::ElideRight, rect.width()),
        option.font, own.isValid() && !isEmphasized(option) ? own : color);
}

void DetailsCell::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const ItemRef item = m_model.itemAt(index);
    const Layout layout(option, m_model, index);
    painter->setRenderHint(QPainter::Antialiasing);
    drawPicture(*painter, pictureRect(option.rect), *item);
    drawName(*painter, option, index, layout);
    for (int column = DetailsModel::Size; column < DetailsModel::Ground; ++column) {
        if (const QRect rect = layout.rectOf(column); !rect.isEmpty())
            drawValue(*painter, option, index.siblingAtColumn(column), rect);
    }
    if (const auto bar = fillBarOf(*item, layout.fillBarRect(), option))
        bar->paint(*painter, option.palette.color(QPalette::Base), option.palette.color(QPalette::Text));
}

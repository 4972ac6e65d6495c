#include "inspector/rowview.h"

#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "controls/settings/preferencecheckbox.h"
#include "controls/widgets/valuefield.h"
#include "inspector/inspector.texts.h"
#include "inspector/previewview.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QtMath>

using Kind = InspectorRow::Kind;

static constexpr int margin = 12, gap = 10, spaceBesideSymbol = 6, spaceAboveGroup = 8, spaceAboveTitle = 3,
                     largeIcon = 56;
// In heights of a line, so that they grow with the font.
static constexpr double leastWidthForColumns = 16, widestTitle = 8.5;
static constexpr int overhang = ValueField::overhang;
static constexpr double titleShare = 0.36;

namespace {
// A label, so that screen readers get the rating in words.
class RatingField final : public QLabel {
public:
    explicit RatingField(QWidget *parent)
        : QLabel(parent)
    {
        setFocusPolicy(Qt::TabFocus);
    }

    void setRating(int rating)
    {
        m_rating = rating;
        setText(Text::StarsOfFive(rating));
        setAccessibleDescription(text());
    }

    int heightForWidth(int) const override { return fontMetrics().height(); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QRectF stars(0, 0, ratingWidth(height()), height());
        if (hasFocus())
            painter.fillRect(stars, KVAppearance::singleton().controlTrackingBackgroundColor());
        drawRating(painter, m_rating, stars);
    }

private:
    int m_rating = 0;
};

QWidget *inBold(QWidget *widget)
{
    QFont bold;
    bold.setBold(true);
    widget->setFont(bold);
    return widget;
}
}

RowView::RowView(const InspectorRow &row, QWidget *parent)
    : QWidget(parent)
    , m_row(row)
    , m_field(makeField())
{
    showRow(row);
}

QWidget *RowView::makeField()
{
    switch (m_row.kind) {
    case Kind::Rating:
        return new RatingField(this);
    case Kind::Preview:
        return new PreviewView(this);
    case Kind::CheckBox:
        return new PreferenceCheckBox(*m_row.preference, this);
    case Kind::Button: {
        auto *button = new QPushButton(this);
        button->setFocusPolicy(Qt::TabFocus);
        connect(button, &QPushButton::clicked, this, [this] { Q_EMIT commandChosen(m_row.command); });
        return button;
    }
    case Kind::Heading: {
        auto *heading = new QLabel(this);
        heading->setWordWrap(true);
        return inBold(heading);
    }
    case Kind::Identity:
        return inBold(new ValueField(this));
    default:
        return new ValueField(this);
    }
}

bool RowView::canShow(const InspectorRow &row) const
{
    return row.kind == m_row.kind && row.preference == m_row.preference;
}

void RowView::showRow(const InspectorRow &row)
{
    m_row = row;
    m_field->setAccessibleName(row.title.isEmpty() ? row.name : row.title);
    switch (row.kind) {
    case Kind::Rating:
        static_cast<RatingField *>(m_field)->setRating(row.number);
        break;
    case Kind::Preview:
        static_cast<PreviewView *>(m_field)->setPicture(row.picture);
        static_cast<PreviewView *>(m_field)->setHasGeotag(row.number != 0);
        break;
    case Kind::CheckBox:
    case Kind::Button:
        static_cast<QAbstractButton *>(m_field)->setText(row.text);
        break;
    case Kind::Heading:
        static_cast<QLabel *>(m_field)->setText(row.text);
        break;
    case Kind::Tokens:
        static_cast<ValueField *>(m_field)->setTokens(row.text.split('\n'));
        break;
    default:
        static_cast<ValueField *>(m_field)->setValue(row.text);
    }
    m_field->setGeometry(placesFor(width()).field);
    update();
}

int RowView::symbolSize() const
{
    if (m_row.kind == Kind::Identity)
        return largeIcon;
    return m_row.color.isValid() || !m_row.icon.isNull() ? fontMetrics().height() : 0;
}

// Answers the room that is left for the value, without a height.
QRect RowView::placeTitle(int width, Places &places) const
{
    const int line = fontMetrics().height();
    QRect rest(
        margin, m_row.kind == Kind::Heading ? spaceAboveGroup : overhang, qMax(1, width - 2 * margin), 0);
    const bool takesWholeWidth = m_row.kind == Kind::Preview || m_row.kind == Kind::Identity
        || (m_row.kind == Kind::Text && m_row.title.isEmpty());
    if (takesWholeWidth)
        return rest;

    const bool hasColumns = width >= leastWidthForColumns * line;
    const int titleWidth =
        hasColumns ? qRound(qMin(titleShare * rest.width(), widestTitle * line)) : rest.width();
    places.titleFlags = (hasColumns ? Qt::AlignRight : Qt::AlignLeft) | Qt::TextWordWrap;
    if (!m_row.title.isEmpty()) {
        const QRect column(margin, hasColumns ? overhang : spaceAboveTitle, titleWidth, 0);
        if (fontMetrics().boundingRect(column, places.titleFlags, m_row.title).width() > titleWidth)
            places.titleFlags ^= Qt::TextWordWrap | Qt::TextWrapAnywhere;
        places.title = column;
        places.title.setHeight(fontMetrics().boundingRect(column, places.titleFlags, m_row.title).height());
    }
    if (hasColumns)
        rest.setLeft(margin + titleWidth + gap);
    else
        rest.translate(0, places.title.bottom() + 1);
    return rest;
}

RowView::Places RowView::placesFor(int width) const
{
    Places places;
    QRect field = placeTitle(width, places);
    if (const int side = symbolSize()) {
        places.symbol = QRect(field.topLeft(), QSize(side, side));
        field.setLeft(field.left() + side + (m_row.kind == Kind::Identity ? gap : spaceBesideSymbol));
    }
    if (qobject_cast<QTextEdit *>(m_field))
        field.adjust(-overhang, -overhang, overhang, 0);
    if (m_row.kind == Kind::Button)
        field.setSize(m_field->sizeHint().boundedTo({field.width(), QWIDGETSIZE_MAX}));
    else
        field.setHeight(m_field->heightForWidth(field.width()));
    field.translate(0, qMax(0, (places.symbol.height() - field.height()) / 2));
    places.field = field;
    return places;
}

int RowView::heightForWidth(int width) const
{
    const Places places = placesFor(width);
    return qMax(
        (places.title | places.symbol | places.field).bottom() + 1, fontMetrics().height() + 2 * overhang);
}

void RowView::resizeEvent(QResizeEvent *)
{
    m_field->setGeometry(placesFor(width()).field);
}

void RowView::paintEvent(QPaintEvent *)
{
    const Places places = placesFor(width());
    QPainter painter(this);
    painter.setPen(KVAppearance::singleton().secondaryTextColor());
    painter.drawText(places.title, places.titleFlags, m_row.title);
    if (m_row.color.isValid())
        drawLabelDot(painter, QRectF(places.symbol).adjusted(2, 2, -2, -2), m_row.color);
    else
        m_row.icon.paint(&painter, places.symbol);
}

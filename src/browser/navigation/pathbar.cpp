#include "browser/navigation/pathbar.h"

#include "catalog/items/vextalitem.h"
#include "controls/look/appearance.h"
#include "controls/look/itemicons.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"

#include <QAbstractButton>
#include <QPainter>

static constexpr int iconSide = 16, margin = 4, arrowWidth = 12;

// One step of the path, with the arrow that leads to it.
class VXPathVextalCell : public QAbstractButton {
public:
    VXPathVextalCell(bool isFirst, QWidget *parent)
        : QAbstractButton(parent)
        , m_left(isFirst ? 0 : arrowWidth)
    {
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
    }

    void prepareWithVextalItem(const VextalItem &item)
    {
        m_name = shownName(item.name());
        setAccessibleName(m_name);
        setToolTip("<nobr>" + m_name.toHtmlEscaped());
        setIcon(iconForItem(item));
        update();
    }

    int widthWithoutName() const { return m_left + iconSide + 2 * margin; }
    int wholeWidth() const
    {
        return widthWithoutName() + fontMetrics().horizontalAdvance(m_name) + 1 + margin;
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr double cornerRadius = 5;
        const KVAppearance &colors = KVAppearance::singleton();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QRect cell = rect().adjusted(m_left, 0, 0, 0);
        painter.setPen(hasFocus() ? QPen(colors.controlSelectedBackgroundColor()) : Qt::NoPen);
        painter.setBrush(underMouse() ? colors.mouseOverBackgroundColor() : Qt::transparent);
        painter.drawRoundedRect(QRectF(cell).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
        if (m_left > 0) {
            const QPointF tip(m_left / 2.0 + 1.5, height() / 2.0);
            painter.setPen(
                QPen(colors.secondaryTextColor(), 1.2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            painter.drawPolyline(QPolygonF({tip + QPointF(-3, -3.5), tip, tip + QPointF(-3, 3.5)}));
        }
        icon().paint(&painter, m_left + margin, (height() - iconSide) / 2, iconSide, iconSide);
        const QRect line = rect().adjusted(widthWithoutName(), 0, -margin, 0);
        painter.setPen(isDown() ? colors.secondaryTextColor() : colors.textColor());
        painter.drawText(line, Qt::AlignVCenter | Qt::TextSingleLine,
            fontMetrics().elidedText(m_name, Qt::ElideMiddle, line.width()));
    }

private:
    const int m_left;
    QString m_name; // not text(), which would treat an ampersand as a shortcut
};

PathBar::PathBar(std::function<void(const ItemRef &)> clicked, QWidget *parent)
    : QWidget(parent)
    , m_clicked(std::move(clicked))
{
    setObjectName("navBarControl");
    setAccessibleName(Text::Path());
}

QSize PathBar::sizeHint() const
{
    return {0, fontMetrics().height() + 2 * margin};
}

VXPathVextalCell *PathBar::cellAt(qsizetype index)
{
    if (index == m_cells.size()) {
        auto *cell = new VXPathVextalCell(index == 0, this);
        connect(
            cell, &QAbstractButton::clicked, this, [this, index] { m_clicked(ItemRef(m_path.at(index))); });
        setTabOrder(index == 0 ? static_cast<QWidget *>(this) : m_cells.last(), cell);
        m_cells.append(cell);
    }
    return m_cells.at(index);
}

void PathBar::setPath(const ItemList &path)
{
    m_path = path;
    m_path.removeIf([](const ItemRef &item) { return item->name().isEmpty(); });
    for (qsizetype i = 0; i < m_path.size(); ++i)
        cellAt(i)->prepareWithVextalItem(*m_path.at(i));
    layOut();
}

void PathBar::resizeEvent(QResizeEvent *)
{
    layOut();
}

void PathBar::layOut()
{
    constexpr int shortestName = 70;
    QList<int> widths;
    int excess = -width();
    for (qsizetype i = 0; i < m_path.size(); ++i) {
        widths.append(m_cells[i]->wholeWidth());
        excess += widths.last();
    }
    for (qsizetype i = 0; i + 1 < widths.size() && excess > 0; ++i) {
        const int name = widths[i] - m_cells[i]->widthWithoutName();
        const int cut = name - excess < shortestName ? name : excess;
        widths[i] -= cut;
        excess -= cut;
    }
    for (qsizetype i = 0; i + 1 < widths.size() && excess > 0; ++i)
        excess -= std::exchange(widths[i], 0);
    int left = 0;
    for (qsizetype i = 0; i < m_cells.size(); ++i) {
        const int cellWidth = qMin(widths.value(i), width() - left);
        m_cells[i]->setGeometry(left, 0, cellWidth, height());
        m_cells[i]->setVisible(cellWidth > 0);
        left += cellWidth;
    }
}

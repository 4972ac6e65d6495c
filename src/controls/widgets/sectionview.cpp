#include "controls/widgets/sectionview.h"

#include "controls/look/appearance.h"
#include "controls/look/tintedicon.h"
#include "controls/widgets/widgets.texts.h"
#include "core/preferences/pref.h"

#include <QKeyEvent>
#include <QPainter>
#include <QToolButton>

static constexpr int leastHeaderHeight = 27, titlePadding = 5, spaceBelowContents = 5;
static constexpr int margin = 6, arrowSize = 14, gearInset = 2;

class KVSectionView::Header final : public QAbstractButton {
public:
    explicit Header(QWidget *parent)
        : QAbstractButton(parent)
    {
        setCheckable(true);
        setChecked(true);
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
        QFont bold;
        bold.setBold(true);
        setFont(bold);
    }

    int neededHeight() const { return qMax(leastHeaderHeight, fontMetrics().height() + 2 * titlePadding); }

    bool drawsTopDivider = false;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        switch (event->key()) {
        case Qt::Key_Left:
        case Qt::Key_Right:
            if (isChecked() != (event->key() == Qt::Key_Right))
                click();
            break;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            click();
            break;
        case Qt::Key_Up:
        case Qt::Key_Down:
            event->ignore(); // lets these keys scroll the inspector
            break;
        default:
            QAbstractButton::keyPressEvent(event);
        }
    }

    void paintEvent(QPaintEvent *) override
    {
        const KVAppearance &colors = KVAppearance::singleton();
        QPainter painter(this);
        painter.fillRect(
            rect(), underMouse() ? colors.mouseOverBackgroundColor() : colors.sectionHeaderBackgroundColor());
        if (drawsTopDivider)
            painter.fillRect(0, 0, width(), 1, colors.dividerColor());
        painter.setRenderHint(QPainter::Antialiasing);
        paintArrow(painter, colors.headerTextColor());
        const QRect title = rect().adjusted(margin + arrowSize + margin / 2, 0, -height(), 0);
        painter.drawText(title, Qt::AlignVCenter | Qt::TextSingleLine,
            fontMetrics().elidedText(text(), Qt::ElideRight, title.width()));
        if (hasFocus()) {
            painter.setPen(QPen(colors.controlSelectedBackgroundColor(), 2));
            painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 3, 3);
        }
    }

private:
    void paintArrow(QPainter &painter, const QColor &color) const
    {
        painter.setPen(QPen(color, 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.save();
        painter.translate(margin + arrowSize / 2.0, height() / 2.0);
        painter.rotate(isChecked() ? 90 : 0);
        painter.drawPolyline(QPolygonF({{-2, -4}, {2, 0}, {-2, 4}}));
        painter.restore();
    }
};

KVSectionView::KVSectionView(QWidget *contents, QWidget *parent)
    : QWidget(parent)
    , m_header(new Header(this))
    , m_tools(new QToolButton(this))
    , m_contents(contents)
{
    m_contents->setParent(this);
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);

    m_tools->setIcon(tintedIcon("gear"));
    m_tools->setAutoRaise(true);
    m_tools->setFocusPolicy(Qt::TabFocus);
    m_tools->setPopupMode(QToolButton::InstantPopup);
    m_tools->setStyleSheet("::menu-indicator { image: none; }");
    m_tools->hide();
    connect(m_header, &QAbstractButton::toggled, this, &KVSectionView::headerPressed);
}

void KVSectionView::setSectionName(const QString &name)
{
    m_header->setText(name);
    setAccessibleName(name);
    m_tools->setToolTip(Text::CommandsForSection(name));
    m_tools->setAccessibleName(m_tools->toolTip());
}

static Pref<bool> sectionIsOpen(const QString &autoSaveName)
{
    return Pref<bool>(autoSaveName, true);
}

void KVSectionView::setAutoSaveName(const QString &name)
{
    m_autoSaveName = name;
    const QSignalBlocker notByPeople(m_header);
    m_header->setChecked(name.isEmpty() || sectionIsOpen(name).get());
    m_contents->setVisible(isOpen());
}

void KVSectionView::setDrawTopDivider(bool draws)
{
    if (std::exchange(m_header->drawsTopDivider, draws) != draws)
        m_header->update();
}

void KVSectionView::setToolsMenu(QMenu *menu)
{
    m_tools->setMenu(menu);
    m_tools->setVisible(menu);
}

bool KVSectionView::isOpen() const
{
    return m_header->isChecked();
}

QAbstractButton *KVSectionView::header() const
{
    return m_header;
}

void KVSectionView::headerPressed(bool open)
{
    if (!m_autoSaveName.isEmpty())
        sectionIsOpen(m_autoSaveName).set(open);
    m_contents->setVisible(open);
    updateGeometry();
    Q_EMIT sectionOpened(open);
}

int KVSectionView::heightForWidth(int width) const
{
    return m_header->neededHeight() + (isOpen() ? m_contents->heightForWidth(width) + spaceBelowContents : 0);
}

void KVSectionView::resizeEvent(QResizeEvent *)
{
    const int top = m_header->neededHeight(), gear = top - 2 * gearInset;
    m_header->setGeometry(0, 0, width(), top);
    m_tools->setGeometry(width() - gear - margin, gearInset, gear, gear);
    m_contents->setGeometry(0, top, width(), qMax(0, height() - top - spaceBelowContents));
}

void KVSectionView::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), KVAppearance::singleton().sectionBackgroundColor());
}

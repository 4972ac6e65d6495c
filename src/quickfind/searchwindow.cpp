#include "quickfind/searchwindow.h"

#include "quickfind/quickfind.texts.h"

#include <QApplication>
#include <QBitmap>
#include <QBoxLayout>
#include <QFile>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QScreen>
#include <QSvgRenderer>
#include <QToolButton>
#include <QWindow>
#include <xcb/xcb.h>

static constexpr int widthOfWindow = 540, heightOfWindow = 62, gapAbove = 30;
static constexpr double cornerRadius = 14;
static constexpr int iconSize = 24, arrowWidth = 10;
static constexpr double sizeOfText = 1.5; // relative to other fields

QSRWindow::QSRWindow(QMenu *menu)
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint)
    , m_menuButton(new QToolButton)
    , m_searchField(new QLineEdit)
    , m_kindImage(new QLabel)
    , m_kind(&searchKind(0))
{
    setWindowTitle(Text::QuickFindName());
    setAttribute(Qt::WA_TranslucentBackground);
    setFixedSize(widthOfWindow, heightOfWindow);

    m_menuButton->setAutoRaise(true);
    m_menuButton->setIconSize({iconSize + arrowWidth, iconSize});
    m_menuButton->setFocusPolicy(Qt::NoFocus);
    m_menuButton->setToolTip(Text::KindsMenu());
    m_menuButton->setAccessibleName(Text::KindsMenu());
    connect(m_menuButton, &QToolButton::clicked, menu,
        [=, this] { menu->popup(m_menuButton->mapToGlobal(m_menuButton->rect().bottomLeft())); });

    QFont font = m_searchField->font();
    font.setPointSizeF(font.pointSizeF() * sizeOfText);
    m_searchField->setFont(font);
    m_searchField->setFrame(false);
    m_searchField->setPlaceholderText(Text::FindInCatalogs());
    m_searchField->setAccessibleName(Text::FindInCatalogs());
    connect(m_searchField, &QLineEdit::returnPressed, this, [this] { search(m_searchField->text()); });

    auto *line = new QHBoxLayout(this);
    line->setContentsMargins(12, 8, 20, 8);
    line->setSpacing(8);
    line->addWidget(m_menuButton);
    line->addWidget(m_searchField);
    line->addWidget(m_kindImage);
    colorIcons();
}

void QSRWindow::placeAtTopCentre()
{
    const QRect free = screen()->availableGeometry();
    move(free.center().x() - width() / 2, free.top() + gapAbove);
}

bool QSRWindow::isOnScreen() const
{
    return QGuiApplication::screenAt(frameGeometry().center());
}

void QSRWindow::open()
{
    roundCorners();
    show();
    raise();
    activateWindow();
    m_searchField->setFocus();
    m_searchField->selectAll();
}

void QSRWindow::showKind(const SearchKind &kind)
{
    m_kind = &kind;
    m_kindImage->setVisible(kind.icon);
    m_kindImage->setToolTip(kind.icon ? kind.title() : QString());
    colorIcons();
}

QPixmap QSRWindow::drawing(const char *name, QPalette::ColorRole role, bool hasArrow) const
{
    QFile file(QString(":/icons/%1.svg").arg(name));
    if (!file.open(QFile::ReadOnly))
        return {};
    const QColor color = palette().color(role);
    QPixmap pixmap(QSize(iconSize + (hasArrow ? arrowWidth : 0), iconSize) * devicePixelRatioF());
    pixmap.setDevicePixelRatio(devicePixelRatioF());
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    QSvgRenderer(file.readAll().replace("currentColor", color.name().toLatin1()))
        .render(&painter, QRectF(0, 0, iconSize, iconSize));
    if (hasArrow) {
        painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.translate(iconSize + arrowWidth / 2.0, iconSize / 2.0);
        painter.drawPolyline(QPolygonF({{-3, -1.5}, {0, 1.5}, {3, -1.5}}));
    }
    return pixmap;
}

void QSRWindow::colorIcons()
{
    m_menuButton->setIcon(drawing("magnifying-glass", QPalette::PlaceholderText, true));
    if (m_kind->icon)
        m_kindImage->setPixmap(drawing(m_kind->icon, QPalette::Highlight, false));
}

void QSRWindow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::PaletteChange)
        colorIcons();
    if (event->type() == QEvent::ActivationChange && isActiveWindow())
        m_isMoving = false;
    QWidget::changeEvent(event);
}

void QSRWindow::hideEvent(QHideEvent *)
{
    wasHidden();
}

void QSRWindow::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        hide();
    else if (event->key() == Qt::Key_Down)
        m_menuButton->click();
    else
        QWidget::keyPressEvent(event);
}

void QSRWindow::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        m_isMoving = windowHandle()->startSystemMove();
}

// Some desktops don't take the focus away during a move, so nothing tells us that the move has ended. A focus
// change with the pointer outside the window is not part of a move.
bool QSRWindow::isBeingMoved() const
{
    return m_isMoving && frameGeometry().contains(QCursor::pos());
}

static QPainterPath roundedRect(const QRect &rect, double inset)
{
    QPainterPath path;
    path.addRoundedRect(QRectF(rect).adjusted(inset, inset, -inset, -inset), cornerRadius, cornerRadius);
    return path;
}

void QSRWindow::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (!mask().isEmpty())
        painter.fillRect(rect(), palette().color(QPalette::Mid));
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(palette().color(QPalette::Base));
    painter.drawPath(roundedRect(rect(), 0.5));
}

// Some X11 desktops run without a compositor, and transparent areas are black there.
static bool windowsAreBlended()
{
    const auto *x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11)
        return true;
    xcb_connection_t *display = x11->connection();
    const QByteArray name = "_NET_WM_CM_S0";
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> atom(
        xcb_intern_atom_reply(display, xcb_intern_atom(display, false, name.size(), name), nullptr),
        std::free);
    const std::unique_ptr<xcb_get_selection_owner_reply_t, decltype(&std::free)> owner(
        xcb_get_selection_owner_reply(
            display, xcb_get_selection_owner(display, atom ? atom->atom : XCB_NONE), nullptr),
        std::free);
    return owner && owner->owner != XCB_NONE;
}

void QSRWindow::roundCorners()
{
    if (windowsAreBlended())
        return clearMask();
    QBitmap shape(size());
    shape.clear();
    QPainter(&shape).fillPath(roundedRect(rect(), 0), Qt::color1);
    setMask(shape);
}

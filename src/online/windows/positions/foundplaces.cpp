/*
 * Shows the places found by a search in a panel above the search field, inside the same window.
 * The field keeps the keyboard focus, and an event filter passes the arrow and page keys on to the
 * list. Each row that becomes current hands its position to the show callback, starting with the
 * first row. The panel deletes itself when it closes.
 */
#include "online/windows/positions/foundplaces.h"

#include "controls/look/appearance.h"
#include "controls/widgets/colorbutton.h"
#include "core/values/conversions.h"
#include "online/windows/positions/positions.texts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>

static constexpr int panelPadding = 8, mostRowsInSight = 8;

FoundPlacesPanel::FoundPlacesPanel(const QList<FoundPlace> &places, QLineEdit *field, Show show)
    : QWidget(field->window())
    , m_field(field)
    , m_searched(field->text())
    , m_list(new QListWidget)
{
    setAttribute(Qt::WA_DeleteOnClose);
    // Keeps clicks on the panel from being passed on to the window it lies on.
    setAttribute(Qt::WA_NoMousePropagation);
    m_list->setAccessibleName(Text::FoundPlaces());
    // The focus has to stay in the field, because takesKey sees only the keys that arrive there.
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_list->setTextElideMode(Qt::ElideRight);
    for (const FoundPlace &place : places) {
        const QString title = place.title();
        auto *row = new QListWidgetItem(title.isEmpty()
                ? convGetCoordinateString(place.position.latitude, place.position.longitude)
                : title);
        // The tag makes this rich text and keeps it on one line, so the title must be escaped.
        row->setToolTip("<nobr>" + row->text().toHtmlEscaped());
        m_list->addItem(row);
    }
    // The places are copied into the handler, which outlives the constructor's argument. Row
    // numbers fit the list because each place got one row, in order.
    connect(m_list, &QListWidget::currentRowChanged, this,
        [places, show](int row) { show(places[row].position); });
    connect(m_list, &QListWidget::itemActivated, this, &QWidget::close);

    auto *credit = new QLabel(Text::FoundPlacesCredit());
    credit->setForegroundRole(QPalette::PlaceholderText);
    auto *closeButton = new KVColorButton("clear", Text::CloseFoundPlaces());
    connect(closeButton, &QToolButton::clicked, this, &QWidget::close);
    auto *foot = new QHBoxLayout;
    foot->addWidget(credit, 1);
    foot->addWidget(closeButton);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(panelPadding, panelPadding, panelPadding, panelPadding / 2);
    column->setSpacing(panelPadding / 2);
    column->addWidget(m_list, 1);
    column->addLayout(foot);

    // If a parent moves, the field moves along without getting an event of its own, so all widgets
    // up to the window are watched.
    for (QWidget *widget = field; widget; widget = widget->parentWidget())
        widget->installEventFilter(this);
    place();
    // The class name is needed because the parameter show hides the method.
    QWidget::show();
    // Comes after the connection above, so the first place is shown right away.
    m_list->setCurrentRow(0);
}

void FoundPlacesPanel::place()
{
    constexpr int gap = 4;
    const QWidget *bar = m_field->parentWidget();
    const QRect around(bar->mapTo(window(), QPoint()), bar->size());
    const int rows = qMin(m_list->count(), mostRowsInSight);
    // Replaces the list's own preferred height with that of its rows. With hints of 300 and 192
    // and 3 rows of 20, high is 168. If the bar starts at 400, room is 396, and the panel goes
    // from 228 to 396. With too little room, it starts at 0 and is cut to fit.
    const int high =
        layout()->sizeHint().height() - m_list->sizeHint().height() + rows * m_list->sizeHintForRow(0);
    const int room = around.top() - gap;
    setGeometry(around.left() + gap, qMax(0, room - high), around.width() - 2 * gap, qMin(high, room));
}

bool FoundPlacesPanel::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
        place();
    return watched == m_field && event->type() == QEvent::KeyPress
        && takesKey(static_cast<QKeyEvent *>(event));
}

bool FoundPlacesPanel::takesKey(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        QApplication::sendEvent(m_list, event);
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // If the text has changed since the search, the list no longer belongs to it, so the field
        // gets the key itself.
        if (m_field->text() != m_searched)
            return false;
        [[fallthrough]];
    case Qt::Key_Escape:
        close();
        return true;
    default:
        return false;
    }
}

void FoundPlacesPanel::paintEvent(QPaintEvent *)
{
    constexpr double corner = 8;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KVAppearance::singleton().buttonBorderColor());
    painter.setBrush(KVAppearance::singleton().findPopupContentColor());
    // Moved in by half a pixel, so that the one-pixel border falls on whole pixels and isn't cut
    // off at the edges.
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
}

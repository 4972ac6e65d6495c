/*
 * Lays an image, a title, advice and command buttons over an empty view. setState() ignores an
 * equal state; otherwise it replaces the contents and calls center(), which sets the geometry by
 * hand, as no layout of the parent does this. The filter on the parent repeats that at each
 * resize.
 */
#include "controls/widgets/emptystate.h"

#include "controls/commands/commands.h"
#include "controls/look/tintedicon.h"
#include "core/text/safetexts.h"

#include <QBoxLayout>
#include <QEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

static constexpr int symbolSide = 64, widestText = 380, emptyMargin = 12;

static QLabel *makeLabel()
{
    auto *label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(Qt::AlignHCenter);
    label->setWordWrap(true);
    return label;
}

EmptyStateView::EmptyStateView(QWidget *parent)
    : QWidget(parent)
    , m_title(makeLabel())
    , m_advice(makeLabel())
    , m_buttons(new QHBoxLayout)
{
    QFont large = font();
    large.setPointSizeF(1.35 * large.pointSizeF());
    large.setWeight(QFont::DemiBold);
    m_title->setFont(large);
    m_advice->setForegroundRole(QPalette::PlaceholderText);
    m_buttons->setSpacing(emptyMargin);
    m_buttons->setAlignment(Qt::AlignHCenter);
    m_buttons->setContentsMargins(0, emptyMargin, 0, 0);

    auto *column = new QVBoxLayout(this);
    // The layout must not force a minimum size on the widget, since center() decides its size.
    column->setSizeConstraint(QLayout::SetNoConstraint);
    // Keeps 64 + 12 = 76 pixels free above the title, where paintEvent() draws the image.
    column->setContentsMargins(0, symbolSide + emptyMargin, 0, 0);
    column->addWidget(m_title);
    column->addWidget(m_advice);
    column->addLayout(m_buttons);
    // The parent must not be null, here and in center().
    parent->installEventFilter(this);
    hide();
}

void EmptyStateView::setState(const EmptyState &state)
{
    raise(); // the view below may have been replaced
    if (state == m_state)
        return;
    m_state = state;
    m_title->setText(state.title);
    m_advice->setText(shownSentence(state.advice));
    // Ends when takeAt() returns null. Deleting a layout item doesn't delete its widget, so the
    // button is handled separately.
    while (const std::unique_ptr<QLayoutItem> old{m_buttons->takeAt(0)}) {
        old->widget()->hide();
        old->widget()->deleteLater(); // a click on one of its buttons may have called this
    }
    for (const auto &[title, command] : state.buttons) {
        if (!Commands::isOffered(command))
            continue;
        auto *button = new QPushButton(title, this);
        button->setFocusPolicy(Qt::TabFocus);
        button->setMinimumSize(button->sizeHint() + QSize(2 * emptyMargin, emptyMargin / 2));
        connect(button, &QPushButton::clicked, this, [command] { Commands::run(command); });
        m_buttons->addWidget(button);
        // Layouts leave hidden widgets out of their size, so the buttons must be shown before
        // center() measures them.
        button->show();
    }
    // Without a title the image, advice and buttons are hidden too.
    setVisible(!state.title.isEmpty());
    center();
    update();
}

void EmptyStateView::center()
{
    const QSize room = parentWidget()->size();
    // A parent 1000 pixels wide gives 380, one of 300 gives 276.
    const int width = std::min(widestText, room.width() - 2 * emptyMargin);
    // Back to a row before measuring, or buttons stacked for a narrow parent would be measured as
    // a column and stay stacked for too long.
    m_buttons->setDirection(QBoxLayout::LeftToRight);
    if (m_buttons->sizeHint().width() > width)
        m_buttons->setDirection(QBoxLayout::TopToBottom);
    // The labels wrap, so the height is known only once the width is.
    const int height = layout()->totalHeightForWidth(width);
    // Slightly above the center, which looks better than the exact center.
    setGeometry((room.width() - width) / 2, (room.height() - height) * 2 / 5, width, height);
}

bool EmptyStateView::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        center();
    return false;
}

void EmptyStateView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setOpacity(0.45);
    tintedIcon(m_state.imageName).paint(&painter, {(width() - symbolSide) / 2, 0, symbolSide, symbolSide});
}

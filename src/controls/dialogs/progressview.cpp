/*
 * Shows a ProgressState as a preview picture beside a heading, a bar with its buttons and a
 * smaller line of text. Each call of show() sets all widgets from the given state; only the key of
 * the preview is remembered, to avoid scaling the same picture again. The buttons just emit
 * signals, so their look changes only when the owner calls show() with a new state. While the bar
 * has no range, BusyBar animates it by itself.
 */
#include "controls/dialogs/progressview.h"

#include "controls/dialogs/dialogs.texts.h"
#include "controls/look/itempainting.h"
#include "controls/widgets/elidedlabel.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <cmath>
#include <numbers>

static constexpr int previewSide = 64;
static constexpr int barHeight = 10;

namespace {
// For a bar without a range, the style fills the whole length with stripes, which looks as if the work was
// done.
class BusyBar : public QProgressBar {
public:
    using QProgressBar::QProgressBar;

protected:
    void paintEvent(QPaintEvent *event) override
    {
        constexpr int frameMilliseconds = 33, sweepMilliseconds = 1400;
        if (maximum() > 0)
            return QProgressBar::paintEvent(event);
        // The clock is never restarted, so the block's place depends on the time alone, and late
        // frames don't slow it down.
        if (!m_clock.isValid())
            m_clock.start();
        const double radius = height() / 2.0, length = width() / 5.0;
        // Swings between 0 and 1 and slows down at both ends: 0 at the start, 0.5 after 700 ms, 1
        // after 1400 ms and 0 again after 2800 ms. In a bar 300 wide, the block is 60 wide and its
        // left edge moves from 0 to 240.
        const double place = (1 - std::cos(std::numbers::pi * m_clock.elapsed() / sweepMilliseconds)) / 2;
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(withAlpha(palette().color(QPalette::WindowText), 0.12));
        painter.drawRoundedRect(rect(), radius, radius);
        // The active group keeps the block in the same color while another window is active.
        painter.setBrush(palette().color(QPalette::Active, QPalette::Highlight));
        painter.drawRoundedRect(QRectF(place * (width() - length), 0, length, height()), radius, radius);
        // Each painting asks for the next one. The animation thus ends by itself when the bar is
        // hidden or gets a range, because this line isn't reached then.
        m_nextFrame.start(frameMilliseconds, this);
    }

    void timerEvent(QTimerEvent *) override
    {
        // QBasicTimer repeats, so it's stopped here and started again by the next painting.
        m_nextFrame.stop();
        update();
    }

private:
    QElapsedTimer m_clock;
    QBasicTimer m_nextFrame;
};
}

ProgressView::ProgressView(Title title, QWidget *parent)
    : QWidget(parent)
    , m_hasTitle(title == Title::Shown)
    , m_preview(new QLabel(this))
    , m_title(new ElidedLabel(this))
    , m_prompt(new ElidedLabel(this))
    , m_subPrompt(new ElidedLabel(this))
    , m_number(new QLabel(this))
    , m_bar(new BusyBar(this))
    , m_pause(new QPushButton(this))
    , m_stop(new QPushButton(this))
{
    // The top line is bold: the title if it's shown, otherwise the prompt, which addWidgets() then
    // puts in its place.
    QFont bold = font();
    bold.setBold(true);
    (m_hasTitle ? m_title : m_prompt)->setFont(bold);
    m_title->setVisible(m_hasTitle);
    m_number->setTextFormat(Qt::PlainText);
    m_preview->setFixedSize(previewSide, previewSide);
    m_preview->setAlignment(Qt::AlignCenter);
    m_bar->setTextVisible(false);
    m_bar->setFixedHeight(barHeight);
    for (QPushButton *button : {m_pause, m_stop}) {
        button->setAutoDefault(false); // so that pressing Return doesn't stop the work by accident
        // A click on a button doesn't move the focus to it, so a later press of Space doesn't
        // trigger it.
        button->setFocusPolicy(Qt::TabFocus);
    }
    connect(m_stop, &QPushButton::clicked, this, &ProgressView::stopPressed);
    connect(m_pause, &QPushButton::clicked, this, &ProgressView::pausePressed);
    for (QLabel *label : {m_number, static_cast<QLabel *>(m_subPrompt)})
        label->setForegroundRole(QPalette::PlaceholderText);
    addWidgets();
}

void ProgressView::addWidgets()
{
    auto *heading = new QHBoxLayout;
    heading->setSpacing(12);
    heading->addWidget(m_hasTitle ? m_title : m_prompt, 1);
    heading->addWidget(m_number);

    auto *controls = new QHBoxLayout;
    controls->setSpacing(8);
    controls->addWidget(m_bar, 1, Qt::AlignVCenter);
    controls->addSpacing(4);
    controls->addWidget(m_pause);
    controls->addWidget(m_stop);

    auto *column = new QVBoxLayout;
    column->setSpacing(4);
    column->addLayout(heading);
    if (m_hasTitle)
        column->addWidget(m_prompt);
    column->addLayout(controls);
    column->addWidget(m_subPrompt);
    // Takes the spare height if the preview is taller than the text, so that the lines stay
    // together at the top.
    column->addStretch();

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(16, 12, 16, 12);
    row->setSpacing(14);
    row->addWidget(m_preview, 0, Qt::AlignVCenter);
    row->addLayout(column, 1);
}

void ProgressView::show(const ProgressState &state)
{
    m_title->setText(state.title);
    m_prompt->setText(state.prompt);
    m_subPrompt->setText(state.subPrompt);
    // A bar without a range is animated, which would be wrong while the work is paused.
    m_bar->setRange(0, state.isIndeterminate && !state.isPaused ? 0 : ProgressState::fullBar);
    // Paused work of unknown length has a range by now, so it shows an empty bar that stands
    // still.
    m_bar->setValue(state.isIndeterminate ? 0 : state.barPosition);
    m_bar->setAccessibleName(state.title);
    m_stop->setVisible(!state.buttonText.isEmpty());
    // A button takes a single & as the mark of a shortcut key, so "Stop & Keep" has to be passed
    // as "Stop && Keep". The accessible name below gets the plain text.
    m_stop->setText(QString(state.buttonText).replace('&', "&&"));
    m_stop->setAccessibleName(state.buttonText + ": " + state.title);
    // After people have cancelled, the button stays visible but can't be pressed again.
    m_stop->setEnabled(!state.isCancelled);
    m_pause->setVisible(state.canPause);
    m_pause->setText(state.isPaused ? Text::Continue() : Text::Pause());
    m_pause->setAccessibleName(m_pause->text() + ": " + state.title);
    showNumber(state);
    showPreview(state);
}

void ProgressView::showNumber(const ProgressState &state)
{
    constexpr CountedText done = {Text::OneItemDone, Text::ItemsDone};
    // The two kinds of number differ at 0: none left is still worth showing, but none done is
    // hidden below.
    m_number->setText(state.isNumberRest ? Text::NumberLeft(state.number) : done(state.number));
    // Hidden until something was counted.
    m_number->setVisible(state.isNumberShown && (state.isNumberRest || state.number > 0));
}

void ProgressView::showPreview(const ProgressState &state)
{
    m_preview->setVisible(state.isPreviewShown && !state.preview.isNull());
    // Copies of an unchanged image share this key, so frequent calls with the same preview don't
    // scale it again. The visibility is set before this, because it can change while the picture
    // stays the same.
    if (state.preview.cacheKey() == m_previewKey)
        return;
    m_previewKey = state.preview.cacheKey();
    // On a screen with scale 2, a picture of 3000 × 2000 is reduced to 128 × 85 pixels. With the
    // ratio set below, it takes up a width of 64 and stays sharp.
    const double scale = devicePixelRatioF();
    QPixmap picture = QPixmap::fromImage(state.preview.scaled(
        QSize(previewSide, previewSide) * scale, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    picture.setDevicePixelRatio(scale);
    m_preview->setPixmap(picture);
}

/*
 * Paints the text itself, so that text() keeps the whole text while shownText() fits it to the
 * current width. The preferred width, the painting and the test for the tool tip share oneLine(),
 * so they agree on what fits.
 */
#include "controls/widgets/elidedlabel.h"

#include "core/text/safetexts.h"

#include <QHelpEvent>
#include <QPainter>
#include <QStyle>
#include <QToolTip>

static constexpr int fewestLetters = 8, mostLetters = 60;

static QString oneLine(const QString &text) // line breaks in names would hide the rest of the name
{
    return shownSentence(text).replace('\n', ' ').replace('\r', ' ').replace(QChar::LineSeparator, ' ');
}

ElidedLabel::ElidedLabel(QWidget *parent)
    : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize ElidedLabel::minimumSizeHint() const
{
    // Lets a layout make the label narrower than its text.
    return {fontMetrics().averageCharWidth() * fewestLetters, fontMetrics().height()};
}

QSize ElidedLabel::sizeHint() const
{
    const int most = fontMetrics().averageCharWidth() * mostLetters; // or long names would widen their window
    // With letters 7 pixels wide on average the limit is 420: a text of 100 pixels asks for 100,
    // one of 900 for 420.
    return {std::min(fontMetrics().horizontalAdvance(oneLine(text())), most), fontMetrics().height()};
}

QString ElidedLabel::shownText() const
{
    return fontMetrics().elidedText(oneLine(text()), Qt::ElideMiddle, contentsRect().width());
}

bool ElidedLabel::event(QEvent *event)
{
    // While the whole text is visible, QLabel handles the event as usual.
    if (event->type() != QEvent::ToolTip || shownText() == oneLine(text()))
        return QLabel::event(event);
    // Escaped, because tool tips treat text that looks like HTML as HTML.
    QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(),
        "<span>" + shownSentence(text()).toHtmlEscaped() + "</span>", this);
    return true;
}

void ElidedLabel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    // The text is already shortened here. visualAlignment() swaps left and right in right-to-left
    // layouts.
    style()->drawItemText(&painter, contentsRect(),
        int(QStyle::visualAlignment(layoutDirection(), alignment())) | Qt::TextSingleLine, palette(),
        isEnabled(), shownText(), foregroundRole());
}

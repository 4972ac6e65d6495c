#include "controls/widgets/valuefield.h"

#include "controls/look/appearance.h"
#include "controls/widgets/wordwrap.h"
#include "core/text/safetexts.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QPainter>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QtMath>

static const QString tokenSeparator = ", ";
static constexpr int platePadding = 6, plateOverhang = 1, plateRadius = 5, spaceBetweenPlates = 4;

// The invisible character allows a line break. Copied text doesn't contain it.
static const QString breakingUnderscore = "_\u200B";
static constexpr QStringView betweenFoldersAndChapters = u"/\t";

// Keeps the words on one line. If they may not fit there, they can break between words, because otherwise
// they would break inside of one.
QString ValueField::keptTogether(QString words) const
{
    constexpr int narrowestLine = 8; // in multiples of the line height
    const bool fits = fontMetrics().horizontalAdvance(words) <= narrowestLine * fontMetrics().height();
    return fits ? words.replace(' ', QChar::Nbsp) : words;
}

// Lets file names break after underscores, and keeps "(12 bytes)" together.
QString ValueField::withGoodBreaks(QString text) const
{
    static const QRegularExpression exactSize(R"(\(\S*\d \w+\)$)");
    text.replace('_', breakingUnderscore);
    const QRegularExpressionMatch size = exactSize.match(text);
    return size.hasMatch() ? text.first(size.capturedStart()) + keptTogether(size.captured()) : text;
}

ValueField::ValueField(QWidget *parent)
    : QTextEdit(parent)
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::StrongFocus);
    setTabChangesFocus(true);
    setAcceptDrops(false);
    document()->setDocumentMargin(overhang);
    viewport()->setAutoFillBackground(false);
    viewport()->setCursor(Qt::IBeamCursor);
}

void ValueField::setValue(const QString &text)
{
    if (text == m_value)
        return;
    m_value = text;
    m_heights.clear();
    clear(); // otherwise the old text would be laid out again in the new mode
    setWordWrapMode(wrapModeFor(text));
    setPlainText(withGoodBreaks(withOrderMarks(text, betweenFoldersAndChapters)));
}

void ValueField::setTokens(QStringList tokens)
{
    for (QString &token : tokens)
        token = keptTogether(token).replace(tokenSeparator, QString(",") + QChar::Nbsp);
    if (tokens == m_tokens)
        return;
    m_tokens = tokens;
    m_heights.clear();
    clear();

    QTextFrameFormat frame;
    frame.setLeftMargin(overhang + platePadding);
    frame.setRightMargin(overhang + platePadding);
    frame.setTopMargin(plateOverhang);
    document()->rootFrame()->setFrameFormat(frame);
    QTextBlockFormat lines;
    lines.setLineHeight(2 * plateOverhang + spaceBetweenPlates, QTextBlockFormat::LineDistanceHeight);
    // The commas are for copying and for screen readers. They are invisible and leave room between two
    // tokens.
    QTextCharFormat unseen;
    unseen.setForeground(Qt::transparent);
    unseen.setFontWordSpacing(
        2 * platePadding + spaceBetweenPlates - fontMetrics().horizontalAdvance(tokenSeparator));

    QTextCursor cursor(document());
    cursor.beginEditBlock(); // lays out the text only once
    cursor.setBlockFormat(lines);
    for (const QString &token : tokens) {
        if (!cursor.atStart())
            cursor.insertText(tokenSeparator, unseen);
        cursor.insertText(token, QTextCharFormat());
    }
    cursor.endEditBlock();
}

int ValueField::heightForWidth(int width) const
{
    if (!m_heights.contains(width)) {
        const std::unique_ptr<QTextDocument> trial(document()->clone());
        trial->setTextWidth(width);
        m_heights.insert(width, qCeil(trial->size().height()));
    }
    return m_heights.value(width);
}

void ValueField::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange)
        m_heights.clear();
    QTextEdit::changeEvent(event);
}

void ValueField::focusInEvent(QFocusEvent *event)
{
    QTextEdit::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        selectAll();
}

void ValueField::focusOutEvent(QFocusEvent *event)
{
    QTextEdit::focusOutEvent(event);
    const Qt::FocusReason reason = event->reason();
    if (reason != Qt::PopupFocusReason && reason != Qt::MenuBarFocusReason
        && reason != Qt::ActiveWindowFocusReason)
        setTextCursor(QTextCursor(document()));
}

// The field shows its whole text, so scroll keys are meant for the area around it.
void ValueField::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool scrolls =
        key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    if (scrolls && !event->modifiers().testFlag(Qt::ShiftModifier))
        event->ignore();
    else
        QTextEdit::keyPressEvent(event);
}

void ValueField::wheelEvent(QWheelEvent *event)
{
    event->ignore();
}

void ValueField::paintEvent(QPaintEvent *event)
{
    if (!m_tokens.isEmpty()) {
        QPainter painter(viewport());
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(KVAppearance::singleton().controlTrackingBackgroundColor());
        const QTextLayout *layout = document()->firstBlock().layout();
        const QString text = document()->firstBlock().text();
        for (int i = 0; i < layout->lineCount(); ++i) {
            const QTextLine line = layout->lineAt(i);
            if (line.rect().translated(layout->position()).intersects(QRectF(event->rect())))
                paintPlates(painter, line, QStringView(text).sliced(line.textStart(), line.textLength()));
        }
    }
    QTextEdit::paintEvent(event);
}

void ValueField::paintPlates(QPainter &painter, const QTextLine &line, QStringView text) const
{
    const QPointF position = document()->firstBlock().layout()->position();
    int start = line.textStart();
    for (const QStringView token : text.split(tokenSeparator)) {
        const int end = start + int(token.size());
        const QRectF place(
            QPointF(line.cursorToX(start), line.y()), QPointF(line.cursorToX(end), line.rect().bottom()));
        const QMarginsF around(platePadding, plateOverhang, platePadding, plateOverhang);
        if (!token.isEmpty())
            painter.drawRoundedRect(
                place.normalized().translated(position) + around, plateRadius, plateRadius);
        start = end + int(tokenSeparator.size());
    }
}

// Copies plain text, because rich text would include the colors of this color scheme.
QMimeData *ValueField::createMimeDataFromSelection() const
{
    auto *data = new QMimeData;
    QString text = textCursor().selection().toPlainText();
    data->setText(withoutOrderMarks(text.replace(breakingUnderscore, "_"), betweenFoldersAndChapters));
    return data;
}

#include "controls/editors/textfield.h"

#include "controls/editors/fieldparts.h"
#include "controls/widgets/wordwrap.h"
#include "core/text/stringutils.h"

#include <QMimeData>
#include <QScrollArea>
#include <QtMath>
#include <memory>

// Together with the document's margin, these put the text where a QLineEdit has it.
static constexpr int textInset = 2, textInsetAbove = 3;

// toPlainText() would replace non-breaking spaces with normal ones.
static QString withLineBreaks(QString text)
{
    return text.replace(QChar::ParagraphSeparator, '\n').replace(QChar::LineSeparator, '\n');
}

KVTextField::KVTextField(QWidget *parent)
    : QTextEdit(parent)
{
    setAcceptRichText(false);
    setTabChangesFocus(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setViewportMargins(textInset, textInsetAbove, textInset, textInsetAbove);
    document()->setDocumentMargin(1);
    document()->clearUndoRedoStacks(); // they contain the change of the margin
    viewport()->setAutoFillBackground(false);
    setAllowAutoResize(false);
    connect(this, &QTextEdit::textChanged, this, [this] {
        setWordWrapMode(wrapModeFor(stringValue()));
        m_grownHeight = hasFocus() && isEditing() ? height() : 0;
        updateGeometry();
    });
}

void KVTextField::setAllowAutoResize(bool allow)
{
    setLineWrapMode(allow ? WidgetWidth : NoWrap);
    QSizePolicy policy(QSizePolicy::Expanding, allow ? QSizePolicy::Preferred : QSizePolicy::Fixed);
    policy.setHeightForWidth(allow);
    setSizePolicy(policy);
}

// Must come before the text is set, because that computes the layout.
void KVTextField::prepareFor(const QString &text)
{
    if (hasEndlessWord(text))
        setWordWrapMode(QTextOption::WrapAnywhere);
}

QString KVTextField::stringValue() const
{
    return withLineBreaks(document()->toRawText());
}

// Returns the caret's place in the new text. At the end, people want to go on writing.
static int caretIn(const QString &text, const QString &before, int caret)
{
    const QString rest = before.sliced(caret);
    if (!rest.isEmpty() && text.startsWith(before.first(caret)))
        return caret;
    return int(text.endsWith(rest) ? text.size() - rest.size() : text.size());
}

void KVTextField::setStringValue(const QString &text)
{
    const QString before = stringValue();
    QTextCursor cursor = textCursor();
    const int caret = cursor.position();
    const bool wasAllSelected = !before.isEmpty() && cursor.selectedText().size() == before.size();
    prepareFor(text);
    setPlainText(text);
    // As returned by the document, which changes "\r\n".
    m_initial = m_beforeEdit = stringValue();
    m_grownHeight = 0;
    if (window()->focusWidget() != this)
        return;
    cursor.setPosition(wasAllSelected ? 0 : caretIn(m_beforeEdit, before, caret));
    if (wasAllSelected)
        cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
    setTextCursor(cursor);
}

void KVTextField::endEditing()
{
    m_grownHeight = 0;
    updateGeometry();
    if (!isEditing())
        return;
    m_beforeEdit = stringValue();
    document()->clearUndoRedoStacks(); // from now on, Undo reverts the whole edit
    if (const auto tell = edited)
        tell();
}

QSize KVTextField::sizeHint() const
{
    return {fontMetrics().averageCharWidth() * 20, fieldHeight(*this)};
}

QSize KVTextField::minimumSizeHint() const
{
    return {fontMetrics().maxWidth(), fieldHeight(*this)};
}

int KVTextField::heightForWidth(int width) const
{
    const std::unique_ptr<QTextDocument> trial(document()->clone());
    trial->setTextWidth(width - 2 * textInset);
    return std::max({qCeil(trial->size().height()) + 2 * textInsetAbove, fieldHeight(*this), m_grownHeight});
}

// A field that grows with its text doesn't scroll. The scroll area around it does, after the field has grown.
void KVTextField::showCaret()
{
    const auto scroll = [this] {
        QWidget *above = parentWidget();
        while (above && !qobject_cast<QScrollArea *>(above))
            above = above->parentWidget();
        if (auto *area = qobject_cast<QScrollArea *>(above); area && hasFocus()) {
            const QRect caret = cursorRect();
            const QPoint place = viewport()->mapTo(area->widget(), caret.center());
            area->ensureVisible(place.x(), place.y(), 0, caret.height());
        }
    };
    QMetaObject::invokeMethod(this, scroll, Qt::QueuedConnection);
}

bool KVTextField::event(QEvent *event)
{
    if (event->type() != QEvent::Paint)
        return QTextEdit::event(event);
    drawFieldPanel(*this, hasFocus());
    return true;
}

void KVTextField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && isEditing()) {
        prepareFor(m_beforeEdit);
        setPlainText(m_beforeEdit);
        selectAll();
    } else if (!isReturnKey(*event) || isReadOnly()) {
        QTextEdit::keyPressEvent(event);
        showCaret();
    } else if (m_allowsReturns && !event->modifiers().testFlag(Qt::ControlModifier)) {
        insertPlainText("\n");
        showCaret();
    } else {
        event->ignore(); // lets the default button of a dialog have the key
        endEditing();
    }
}

void KVTextField::inputMethodEvent(QInputMethodEvent *event)
{
    QTextEdit::inputMethodEvent(event);
    showCaret();
}

void KVTextField::focusInEvent(QFocusEvent *event)
{
    QTextEdit::focusInEvent(event);
    // While the previous field is being written, people may already be typing here. Selecting all text now
    // would make the next key replace it.
    const bool isTabbedTo =
        event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
    if (isTabbedTo && !isEditing())
        selectAll();
    update();
}

void KVTextField::focusOutEvent(QFocusEvent *event)
{
    QTextEdit::focusOutEvent(event);
    update();
    if (!endsEditing(*event))
        return;
    moveCursor(QTextCursor::Start);
    endEditing();
}

void KVTextField::dropEvent(QDropEvent *event)
{
    if (event->source() == this || event->source() == viewport())
        return QTextEdit::dropEvent(event);
    QDragLeaveEvent leave; // removes the cursor that shows the drop position
    dragLeaveEvent(&leave);
    if (isReadOnly() || event->mimeData()->text().isEmpty())
        return event->ignore();
    event->setDropAction(Qt::CopyAction);
    event->accept();
    selectAll();
    insertFromMimeData(event->mimeData());
    endEditing();
}

void KVTextField::insertGivenText(const QString &text)
{
    prepareFor(text);
    insertPlainText(m_allowsReturns ? text : textInOneLine(text));
}

void KVTextField::insertFromMimeData(const QMimeData *data)
{
    insertGivenText(data->text());
}

// Copies plain text, because rich text would include the colors of this color scheme.
QMimeData *KVTextField::createMimeDataFromSelection() const
{
    auto *data = new QMimeData;
    data->setText(withLineBreaks(textCursor().selectedText()));
    return data;
}

/*
 * Edits one text in place and reports the result once, through m_ended. That callback is also the
 * state: it is taken out before it is called, so the loss of focus and the hiding that follow find
 * nothing left to end. It receives the text only if this was accepted and differs from the
 * original.
 */
#include "controls/lists/inlineeditor.h"

#include "controls/dialogs/dialogs.texts.h"
#include "controls/displays/popovernotification.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/fieldparts.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "typing/typing.texts.h"

#include <QKeyEvent>

InlineEditor::InlineEditor(const QString &text, QWidget *parent, Ended ended)
    : QLineEdit(parent)
    , m_original(text)
    , m_ended(std::move(ended))
{
    setMaxLength(INT_MAX); // so that a long comment isn't cut off
    setText(text);
    Notifications::center().observe(
        {Notify::DatabaseWillLoad, Notify::Quitting}, this, [this] { end(true); });
}

void InlineEditor::moveTo(QWidget *parent, Ended ended)
{
    const bool hadFocus = hasFocus();
    // Changing the parent hides the field and takes its focus, which event() would otherwise treat
    // as the end of editing.
    m_isMoving = true;
    setParent(parent);
    m_ended = std::move(ended);
    show();
    if (hadFocus)
        setFocus();
    m_isMoving = false;
}

void InlineEditor::begin(qsizetype selectedLength)
{
    show();
    setFocus();
    // A length of 5 selects "photo" in "photo.jpg"; 0 selects everything.
    setSelection(0, int(selectedLength > 0 ? selectedLength : text().size()));
}

void InlineEditor::end(bool accept)
{
    const bool isChanged = accept && text() != m_original;
    // Only a changed text needs its item; without a change there is nothing to write.
    if (isChanged && hasItem() && !item())
        return giveUp();
    if (const Ended ended = std::exchange(m_ended, nullptr)) {
        leave();
        const std::optional typed = isChanged ? std::optional(text()) : std::nullopt;
        // A copy, because events that are handled meanwhile may delete this editor.
        const EditedItems edited = m_edited;
        edited.whileWriting([&] { ended(typed); });
    }
}

void InlineEditor::giveUp()
{
    const Ended ended = std::exchange(m_ended, nullptr);
    if (!ended)
        return;
    setReadOnly(true); // from now on, end() does nothing
    auto *message = KVPopoverNotification::showMessage(Text::EditedItemIsGone(m_original), this, 0);
    // The field may be deleted before the message closes.
    message->closed = [field = QPointer(this)] {
        if (field)
            field->leave();
    };
    ended({});
    m_edited = {};
}

void InlineEditor::leave()
{
    if (window()->focusWidget() == this)
        parentWidget()->setFocus();
    hide();
    // Not deleted at once, because this can run while the field is handling an event.
    deleteLater();
}

bool InlineEditor::event(QEvent *event)
{
    // Caught here because QWidget::event() would use Tab to move the focus before keyPressEvent()
    // is called.
    if (event->type() == QEvent::KeyPress) {
        switch (const int key = static_cast<QKeyEvent *>(event)->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
        case Qt::Key_Escape:
            end(key != Qt::Key_Escape);
            return true;
        default:
            QLineEdit::event(event);
            event->accept(); // keys that the field ignores must not go to the view behind it
            return true;
        }
    }
    const bool handled = QLineEdit::event(event);
    const bool isLeft = event->type() == QEvent::FocusOut && endsEditing(*static_cast<QFocusEvent *>(event));
    // True if its window was closed.
    const bool isClosed = event->type() == QEvent::Hide && !event->spontaneous();
    // Check m_isMoving last, since the event may have deleted this editor.
    if (!(isLeft || isClosed) || m_isMoving)
        return handled;
    if (m_ended)
        end(true);
    else if (isLeft)
        leave();
    return handled;
}

bool isTypingAboutItem(const QWidget &window)
{
    const QWidget *field = window.focusWidget();
    // In a token field a child has the focus, so its parent is checked. Without a focus widget,
    // the result is false.
    return dynamic_cast<const InlineEditor *>(field) || dynamic_cast<const KVTextField *>(field)
        || dynamic_cast<const DatePickerControl *>(field)
        || (field && dynamic_cast<const VextalTokenField *>(field->parentWidget()));
}

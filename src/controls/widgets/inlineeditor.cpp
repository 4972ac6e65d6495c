/*
 * A line edit that reports its result through a callback. Keys, loss of focus, catalogue updates
 * and outside callers all meet in end(). The callback doubles as the mark that the field is still
 * open: the first call takes it out, and later ones return at once.
 */
#include "controls/widgets/inlineeditor.h"

#include "catalog/storage/token.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QKeyEvent>

InlineEditor::InlineEditor(const QString &text, QWidget *parent, Ended ended)
    : QLineEdit(parent)
    , m_original(text)
    , m_ended(std::move(ended))
{
    setMaxLength(INT_MAX); // a long comment must not come back cut
    setText(text);
}

void InlineEditor::begin(qsizetype selectedLength)
{
    show();
    setFocus();
    // A length of 0 or less selects the whole text.
    setSelection(0, int(selectedLength > 0 ? selectedLength : text().size()));
}

void InlineEditor::end(bool accept)
{
    // Taken out before the focus moves, because setFocus() and hide() can send a FocusOut, which
    // calls end(true) from event().
    const Ended ended = std::exchange(m_ended, nullptr);
    if (!ended)
        return;
    // If people clicked elsewhere, the focus stays where they put it.
    if (window()->focusWidget() == this)
        parentWidget()->setFocus();
    hide();
    // Not deleted at once, as end() may be running inside the field's own event().
    deleteLater();
    ended(accept && text() != m_original ? std::optional(text()) : std::nullopt);
}

void InlineEditor::cancelAtUpdateOf(const pmrToken &edited)
{
    if (edited.theClass != ItemClass::Item)
        return;
    Notifications::center().observe(Notify::CatalogUpdated, this, [this, edited](const std::any &catalog) {
        if (std::any_cast<pmrToken>(catalog).catID == edited.catID)
            end(false);
    });
}

bool InlineEditor::event(QEvent *event)
{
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
            event->accept(); // what the field has no use for is still not meant for the view behind it
            return true;
        }
    }
    const bool handled = QLineEdit::event(event);
    // Opening a popup, such as the field's context menu, doesn't end the edit.
    if (event->type() == QEvent::FocusOut
        && static_cast<QFocusEvent *>(event)->reason() != Qt::PopupFocusReason)
        end(true);
    return handled;
}

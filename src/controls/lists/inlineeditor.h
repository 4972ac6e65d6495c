#pragma once

#include "typing/editeditems.h"

#include <QLineEdit>
#include <functional>
#include <optional>

// A text field for editing a name directly in a view. Return, Tab and leaving the field accept the text,
// Escape cancels. The result is reported exactly once, after the field has closed, so an alert that follows
// can't end the edit a second time. The field deletes itself.
//
// The editor belongs to an item, not to a row. While people type, an update can give the items of a catalog
// new IDs and other rows. The view then looks for item() again.
class InlineEditor : public QLineEdit {
public:
    // Empty if it was canceled or the text didn't change.
    using Ended = std::function<void(const std::optional<QString> &typed)>;

    InlineEditor(const QString &text, QWidget *parent, Ended ended);

    void setItem(const ItemRef &item) { m_edited = EditedItems(item ? ItemList{item} : ItemList()); }
    bool hasItem() const { return !m_edited.asBegun().isEmpty(); }
    ItemRef item() const { return m_edited.now().value(0); } // null if the item no longer exists
    // Shows the field, gives it the focus, and selects that many characters.
    void begin(qsizetype selectedLength);
    void moveTo(QWidget *parent, Ended ended); // moves the field to another view, which now shows the item
    void end(bool accept); // returns the focus to the parent
    // Call this when the item is no longer shown. It ends the edit and tells people. The field stays until
    // they have read the message, so that what they keep typing doesn't run commands in the view.
    void giveUp();

protected:
    bool event(QEvent *event) override;

private:
    void leave();

    const QString m_original;
    Ended m_ended;
    bool m_isMoving = false;
    EditedItems m_edited;
};

// Whether people are typing a name or a text about an item in this window. If so, don't show other items
// there automatically: the rest of what people type would run commands or be saved for the wrong items.
bool isTypingAboutItem(const QWidget &window);

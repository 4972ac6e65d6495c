#pragma once

#include "controls/dialogs/editeditems.h"

#include <QLineEdit>
#include <functional>
#include <optional>

// The field in which a name is changed where it stands. Return, Tab and leaving it accept, Escape cancels. It
// ends exactly once, and has gone by the time it tells: an alert that follows cannot end it a second time. It
// deletes itself.
//
// It belongs to an item, not to a row. An update gives the items of a catalog other IDs and the view other
// rows, while people go on typing; the view then looks for item() again.
class InlineEditor : public QLineEdit {
public:
    using Ended = std::function<void(const std::optional<QString> &typed)>; // empty: cancelled or unchanged

    InlineEditor(const QString &text, QWidget *parent, Ended ended);

    void setItem(const ItemRef &item) { m_edited = EditedItems(item ? ItemList{item} : ItemList()); }
    bool hasItem() const { return !m_edited.asBegun().isEmpty(); }
    ItemRef item() const { return m_edited.now().value(0); } // null: it is gone
    void begin(qsizetype selectedLength); // shows it, with the focus and that much of its text selected
    void moveTo(QWidget *parent, Ended ended); // to another view, where the item is now
    void end(bool accept); // the focus goes back to the parent
    // For an item that is no longer shown: ends it and tells people. The field stays until they have read
    // that, so that what they go on typing is no command for the view.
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

// Whether people are typing a name or a text about an item in that window. Then nothing may show other items
// there by itself, or the rest of what they type would be commands, or written about those.
bool isTypingAboutItem(const QWidget &window);

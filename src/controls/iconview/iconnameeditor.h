#pragma once

#include <QPointer>
#include <optional>

class InlineEditor;
class QSRIconView;

// Edits the name of an item directly in the icon grid. It stays with the item even if the item moves
// meanwhile.
class IconNameEditor {
public:
    explicit IconNameEditor(QSRIconView &view);

    bool isOpen() const;
    int index() const { return m_index; } // -1 if nothing is being renamed
    void begin(int index);
    void end(bool accept);
    // Call this when the items have changed; -1 if the item has no cell, or doesn't have one yet.
    void follow(int newIndex);
    void place(); // moves the field to where the name is now

private:
    void ended(const std::optional<QString> &typed);
    void findItem();

    QSRIconView &m_view;
    QPointer<InlineEditor> m_field;
    int m_index = -1;
};

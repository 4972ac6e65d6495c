#pragma once

#include <QPointer>
#include <optional>

class InlineEditor;
class QSRIconView;

// Renames an item of the icon grid in place, and stays with that item wherever it goes meanwhile.
class IconNameEditor {
public:
    explicit IconNameEditor(QSRIconView &view);

    bool isOpen() const;
    int index() const { return m_index; } // -1 while nothing is renamed
    void begin(int index);
    void end(bool accept);
    void follow(int newIndex); // the items have changed; -1: this one has no cell, or not yet again
    void place(); // over the name, wherever that is now

private:
    void ended(const std::optional<QString> &typed);
    void findItem();

    QSRIconView &m_view;
    QPointer<InlineEditor> m_field;
    int m_index = -1;
};

#pragma once

class InlineEditor;
class QSRIconView;

// Renames an item of the icon grid in place, and stays with that item wherever it goes meanwhile.
class IconNameEditor {
public:
    explicit IconNameEditor(QSRIconView &view)
        : m_view(view)
    {
    }

    int index() const { return m_index; } // -1 while nothing is renamed
    void begin(int index);
    void end(bool accept);
    void follow(int newIndex); // the items have changed; -1: this one is gone
    void place(); // over the name, wherever that is now

private:
    QSRIconView &m_view;
    InlineEditor *m_field = nullptr;
    int m_index = -1;
};

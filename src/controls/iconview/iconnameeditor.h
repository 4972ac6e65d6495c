#pragma once

class QLineEdit;
class QSRIconView;

// The field in which an item of the icon grid is renamed. Return, Tab and the loss of the focus accept what
// was typed; Escape drops it.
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
    QLineEdit *m_field = nullptr;
    int m_index = -1;
};

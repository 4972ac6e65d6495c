#pragma once

#include "core/text/textid.h"

#include <QWidget>
#include <functional>

class QLineEdit;
class QListWidget;

// Edits a list of short texts, with a heading and buttons to add and remove texts. A text is removed if
// people clear it.
class TextListEditor : public QWidget {
public:
    // ByPeople lets people arrange the list with buttons or the mouse.
    enum class Order { AsEntered, ByPeople };

    TextListEditor(TextID heading, TextID note, const QString &newText, Order order = Order::AsEntered);

    // Returns false to reject a text, which then changes back. The function must tell people why.
    std::function<bool(const QString &text, const QStringList &others)> accepts;
    std::function<void()> changed; // called after each edit by people

    void setTexts(const QStringList &texts);
    QStringList texts() const;
    QStringList finishedTexts(); // includes the text that people are typing

private:
    void add(const QString &text);
    void addNew(const QString &text);
    QList<QLineEdit *> openEditors() const;
    void finishEditing();
    void takeEdits();
    void moveSelected(int by);
    void tellChange();

    QListWidget *const m_list;
    QStringList m_told;
};

#pragma once

#include "core/text/textid.h"

#include <QWidget>
#include <functional>

class QLineEdit;
class QListWidget;

// A list of short texts under a heading, with buttons that add and remove one. A text that people empty goes.
class TextListEditor : public QWidget {
public:
    enum class Order { AsEntered, ByPeople }; // who arrange it with buttons or the mouse

    TextListEditor(TextID heading, TextID note, const QString &newText, Order order = Order::AsEntered);

    // What this refuses gives way to the text before. It tells people why.
    std::function<bool(const QString &text, const QStringList &others)> accepts;
    std::function<void()> changed; // by people, after each edit

    void setTexts(const QStringList &texts);
    QStringList texts() const;
    QStringList finishedTexts(); // with what is just being typed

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

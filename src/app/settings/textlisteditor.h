#pragma once

#include "core/text/textid.h"

#include <QWidget>

class QListWidget;

// A list of short texts under a heading, with buttons that add and remove one. A text that people empty goes.
class TextListEditor : public QWidget {
public:
    TextListEditor(TextID heading, TextID note, const QString &newText);

    void setTexts(const QStringList &texts);
    QStringList finishedTexts(); // with what is just being typed

private:
    void add(const QString &text);
    void finishEditing();
    void removeEmptyRows();

    QListWidget *const m_list;
};

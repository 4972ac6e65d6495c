#pragma once

#include <QTextBrowser>

class QBoxLayout;

// Shows one of the program's own texts, resources/documents/NAME.html, in the colors of the color scheme.
class DocumentView : public QTextBrowser {
public:
    explicit DocumentView(const QString &name);

    QSize sizeHint() const override; // wide enough for comfortable lines, and high enough for the whole text

private:
    void load();

    const QString m_name;
};

// Lays out a window in three parts: the program's icon with two lines of text, a document, and buttons.
void layOutDocumentWindow(QWidget *window, const QString &heading, const QString &sentence,
    DocumentView *text, QBoxLayout *buttons);

QWidget *headingLabel(const QString &text);
QWidget *quietLabel(const QString &text);

#pragma once

#include <QTextBrowser>

class QBoxLayout;

// Shows one of the program's own texts, resources/documents/NAME.html, in the colours of the scheme.
class DocumentView : public QTextBrowser {
public:
    explicit DocumentView(const QString &name);

    QSize sizeHint() const override; // lines that read well, and room for all of them

private:
    void load();

    const QString m_name;
};

// A window of three bands: the program's icon with two lines, a document, and buttons.
void layOutDocumentWindow(QWidget *window, const QString &heading, const QString &sentence,
    DocumentView *text, QBoxLayout *buttons);

QWidget *headingLabel(const QString &text);
QWidget *quietLabel(const QString &text);

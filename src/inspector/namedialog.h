#pragma once

#include <QDialog>

class QLineEdit;

// Asks for the name of an item or a new folder. A ":" cannot be confirmed: it separates the names of a path.
class NameDialog : public QDialog {
public:
    NameDialog(const QString &title, const QString &prompt, const QString &name, QWidget *parent = nullptr);

    QString name() const;
    static QString ask(const QString &title, const QString &prompt, const QString &name); // null: cancelled

private:
    QLineEdit *m_field;
};

#pragma once

#include <QDialog>

class QCheckBox;
class QLineEdit;

// Asks for the name of an item or a new folder.
class NameDialog : public QDialog {
public:
    NameDialog(const QString &title, const QString &prompt, const QString &name);

    QCheckBox *addOption(const QString &title, bool isOn); // adds a check box below the name
    QString name() const;

private:
    QLineEdit *m_field;
};

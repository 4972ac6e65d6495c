#pragma once

#include <QDialog>

class QCheckBox;
class QLineEdit;

// Asks for the name of an item or a new folder. People who type without looking at the screen may type the
// name before this has opened, and go on before it has closed (see HeldInput).
class NameDialog : public QDialog {
public:
    NameDialog(const QString &title, const QString &prompt, const QString &name);

    QCheckBox *addOption(const QString &title, bool isOn); // adds a check box below the name
    QString name() const;
    int exec() override;

private:
    QLineEdit *m_field;
};

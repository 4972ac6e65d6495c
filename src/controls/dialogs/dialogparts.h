#pragma once

#include <QDialogButtonBox>

class QIcon;
class QLayout;

// What the dialogs of cataloguing have in common.

QString dialogText(quint32 index); // of the general texts
// A picture, beside it a name, and below that a sentence.
QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence);
QPushButton *addDialogButton(QDialogButtonBox *box, quint32 text, QDialogButtonBox::ButtonRole role);

constexpr quint32 cancelButtonText = 2, ejectButtonText = 23;

#pragma once

#include "core/text/textid.h"

#include <QDialogButtonBox>

class ElidedLabel;
class QDialog;
class QIcon;
class QLayout;
class QVBoxLayout;

// What dialogs have in common.

ElidedLabel *boldName(const QString &name); // of what the dialog is about

// A picture, beside it a name, and below that a sentence.
QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence);
// For a window that stays open: puts the heading at the top, where the former one was.
void replaceHeading(QVBoxLayout *column, QWidget *&shown, QLayout *heading);

QPushButton *addDialogButton(QDialogButtonBox *box, TextID text, QDialogButtonBox::ButtonRole role);
// The default button, which accepts the dialog, and Cancel. Answers the former.
QPushButton *addAcceptAndCancel(QDialogButtonBox *box, QDialog &dialog, const QString &accept);

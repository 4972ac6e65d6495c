#pragma once

#include "core/text/textid.h"

#include <QDialogButtonBox>

class QIcon;
class QLayout;

// What the dialogs of cataloguing have in common.

// A picture, beside it a name, and below that a sentence.
QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence);
QPushButton *addDialogButton(QDialogButtonBox *box, TextID text, QDialogButtonBox::ButtonRole role);

#pragma once

#include "core/text/textid.h"

#include <QDialogButtonBox>
#include <QMargins>

class ElidedLabel;
class QDialog;
class QFormLayout;
class QIcon;
class QLayout;
class QVBoxLayout;

// What dialogs, and other windows with air around their controls, have in common.

inline constexpr QMargins windowMargins(20, 18, 20, 16);
inline constexpr int betweenControls = 12, betweenColumns = 20;

// The column of a window's controls, or of a page in it, with these measures. Its last line holds the
// buttons.
QVBoxLayout *windowColumn(QWidget *window = nullptr);
QFormLayout *windowForm(); // controls below each other, with their titles on the left

ElidedLabel *boldName(const QString &name); // of what the dialog is about

// A picture, beside it a name, and below that a sentence.
QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence);
// For a window that stays open: puts the heading at the top, where the former one was.
void replaceHeading(QVBoxLayout *column, QWidget *&shown, QLayout *heading);

QPushButton *addDialogButton(QDialogButtonBox *box, TextID text, QDialogButtonBox::ButtonRole role);
// The default button, which accepts the dialog, and Cancel. Answers the former.
QPushButton *addAcceptAndCancel(QDialogButtonBox *box, QDialog &dialog, const QString &accept);

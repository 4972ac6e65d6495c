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

// Parts that dialogs and other windows with wide margins have in common.

inline constexpr QMargins windowMargins(20, 18, 20, 16);
inline constexpr int betweenControls = 12, betweenColumns = 20;

// Makes the column of a window's controls, or of a page in the window, with the usual margins. The buttons
// are in its last row.
QVBoxLayout *windowColumn(QWidget *window = nullptr);
QFormLayout *windowForm(); // controls in a column, with their titles on the left

ElidedLabel *boldName(const QString &name); // the name of the item that the dialog is about

// A picture with a name next to it and a sentence below.
QLayout *dialogHeading(const QIcon &icon, const QString &name, const QString &sentence);
// For windows that stay open: replaces the heading at the top.
void replaceHeading(QVBoxLayout *column, QWidget *&shown, QLayout *heading);

QPushButton *addDialogButton(QDialogButtonBox *box, TextID text, QDialogButtonBox::ButtonRole role);
// Adds Cancel and the default button, which accepts the dialog. Returns the default button.
QPushButton *addAcceptAndCancel(QDialogButtonBox *box, QDialog &dialog, const QString &accept);

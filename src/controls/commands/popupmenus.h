#pragma once

#include "catalog/items/itemref.h"
#include "core/text/textid.h"

#include <QIcon>

class QComboBox;

// Pop-up menus that several windows use.

QComboBox *popUpOf(std::initializer_list<TextID> titles, int current = 0);
void addItemWithTitleAndSort(QComboBox *button, const QString &title); // sorted with capital letters first
void safeSelectItemAtIndex(QComboBox *button, int index); // selects the first item if there is no such index

QIcon imageFromColor(const QColor &color, const QSize &size = {16, 10}); // null for an invalid color

// Adds "None", a separator and the labels 1 to 15. Their names and colors follow the preferences.
void setupLabelMenuForButton(QComboBox *button);
int getLabelValueFromMenu(const QComboBox *button);
void setLabelValueToMenu(QComboBox *button, int label);
// Checks the labels of these items, partially if the items have different ones. Returns the index of the
// lowest label.
int setLabelMenuFromMultipleItems(QComboBox *button, const ItemList &items);
int markLabels(QComboBox *button, quint16 labels); // the same with one bit for each label

// Lets people choose how many levels of folders to include: all, 10, 5, 3, 2 or 1.
void setupDepthPopup(QComboBox *button, int index);

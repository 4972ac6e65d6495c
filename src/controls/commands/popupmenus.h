#pragma once

#include "catalog/items/itemref.h"
#include "core/text/textid.h"

#include <QIcon>

class QComboBox;

// Pop-ups that several windows have.

QComboBox *popUpOf(std::initializer_list<TextID> titles, int current = 0);
void addItemWithTitleAndSort(QComboBox *button, const QString &title); // capitals first
void safeSelectItemAtIndex(QComboBox *button, int index); // the first item when there is no such

QIcon imageFromColor(const QColor &color, const QSize &size = {16, 10}); // null for an invalid colour

// "None", a separator and the labels 1 to 15. Their names and colours follow the preferences from then on.
void setupLabelMenuForButton(QComboBox *button);
int getLabelValueFromMenu(const QComboBox *button);
void setLabelValueToMenu(QComboBox *button, int label);
// Ticks the labels that the items have, by half when they differ, and answers the index of the lowest one.
int setLabelMenuFromMultipleItems(QComboBox *button, const ItemList &items);
int markLabels(QComboBox *button, quint16 labels); // the same for a bit for each label

// How many levels of folders are taken: all, 10, 5, 3, 2, 1.
void setupDepthPopup(QComboBox *button, int index);

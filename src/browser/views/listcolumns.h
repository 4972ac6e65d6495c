#pragma once

#include "catalog/items/vextalitem.h"
#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <QString>
#include <span>

class VextalItem;

// A column of the list view. People and scripts turn it on and off through its preference, and all open lists
// update.
struct ListColumn {
    enum class Group { General, Media, ID3, EXIF, IPTC, Catalog };
    enum class Roots { Any, OfManyPlaces, WithCatalogs }; // the roots for which the column is useful

    const char *identifier; // the ItemGetter whose value it shows and sorts by
    const char *preferenceKey; // null for the name, which is always shown
    // "Size" for the script property showSizeColumnListView; null if scripts can't change it.
    const char *scriptStem;
    Group group;
    TextID titleText; // none for the extra fields, which people name themselves
    int width; // initial width
    bool isOnByDefault;
    Roots roots = Roots::Any;
    StringType::Code editedString = {}; // the value that people can edit in it; 0 if they can't

    QString title() const;
    Pref<bool> preference() const { return Pref<bool>(preferenceKey, isOnByDefault); }
    bool isSwitchedOn() const;
    bool suits(const VextalItem *root) const;
    bool isShownFor(const VextalItem *root) const;
};

std::span<const ListColumn> listColumns(); // the name first, the others in their initial order
int listColumnNamed(const QString &identifier); // -1 if there is none

QString titleOfColumns(ListColumn::Group group);
void enableAllColumns(ListColumn::Group group, bool enable);

#pragma once

#include "catalog/items/vextalitem.h"
#include "core/preferences/pref.h"
#include "core/text/textid.h"

#include <QString>
#include <span>

class VextalItem;

// One column of the list view. People, and scripts, switch it on and off through its preference, which every
// open list follows.
struct ListColumn {
    enum class Group { General, Media, ID3, EXIF, IPTC, Catalog };
    enum class Roots { Any, OfManyPlaces, WithCatalogs }; // where it says something

    const char *identifier; // the ItemGetter that it shows and sorts by
    const char *preferenceKey; // null for the name, which always shows
    const char *scriptStem; // "Size" of the property showSizeColumnListView; null: scripts do not know it
    Group group;
    TextID titleText; // none for the extra fields, which people name
    int width; // until people change it
    bool isOnByDefault;
    Roots roots = Roots::Any;
    StringType::Code editedString = {}; // what editing it sets; 0: nothing

    QString title() const;
    Pref<bool> preference() const { return Pref<bool>(preferenceKey, isOnByDefault); }
    bool isSwitchedOn() const;
    bool suits(const VextalItem *root) const;
    bool isShownFor(const VextalItem *root) const;
};

std::span<const ListColumn> listColumns(); // the name first; in the order that they have at first
int listColumnNamed(const QString &identifier); // -1 when there is none

QString titleOfColumns(ListColumn::Group group);
void enableAllColumns(ListColumn::Group group, bool enable);

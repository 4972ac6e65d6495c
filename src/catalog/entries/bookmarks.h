#pragma once

#include <QString>

// A reference to a catalog (item 0) or one of its items that holds when the catalog is made anew with
// other item IDs. One element a line inside <item>: uuid, catName, itemID, and for an item iName (its name on
// disk), iCrRWDate (catalog time) and iPFolder (its folder's name, "/" at the top). Empty when the
// catalog has no UUID.
QString copyXMLPersistentDataForCatItem(quint32 catalog, quint32 item);

int findCatItemForPersistentXMLData(const QString &reference, quint32 *catalog, quint32 *item);

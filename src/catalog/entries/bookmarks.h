#pragma once

#include <QString>

// A reference to a catalog (item 0) or one of its items, which stays valid if the catalog is made again and
// the item gets another ID. Inside <item>, there is one element per line: uuid, catName and itemID, and for
// an item also iName (its name on disk), iCrRWDate (creation date in catalog time) and iPFolder (the name of
// its folder, "/" at the top). Empty if the catalog has no UUID.
QString copyXMLPersistentDataForCatItem(quint32 catalog, quint32 item);

int findCatItemForPersistentXMLData(const QString &reference, quint32 *catalog, quint32 *item);

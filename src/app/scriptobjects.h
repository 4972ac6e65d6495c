#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>
#include <QVariant>
#include <optional>

// Items as scripts see them. Scripts identify them by unique IDs ("VXCatalog-5", "VXCatITEM-5-12",
// "VXFoundItem-0-7", "VXAnno-5-12-Client"), which are valid until the program quits, and read values and
// lists by key. Updates can give files another ID; see keepIDs().
namespace Script {
// A part of a list, since a whole list can be too long for one message.
struct Page {
    static constexpr quint32 longest = 1'000'000;
    quint64 first = 0;
    quint64 count = longest;
};

ItemRef itemOf(const QString &uniqueID); // null if there is no such item
bool isMissingFile(const QString &uniqueID); // whether its catalog has no item with this ID

// Returns a text, number or Boolean; nothing if there is no such object or key. Dates are ISO texts. A value
// that the item doesn't have is an empty text.
std::optional<QVariant> valueOf(const QString &uniqueID, const QString &key);
// Returns a result code; nothing if there is no such object, or if the key can't be changed or not to this
// kind of value.
std::optional<int> setValue(const QString &uniqueID, const QString &key, const QVariant &value);

std::optional<QStringList> elementsOf(const QString &uniqueID, const QString &key, const Page &page);
QStringList uniqueIDs(const ItemList &items, const Page &page);
QStringList catalogList(const Page &page);
QStringList foundItemList(const Page &page);
}

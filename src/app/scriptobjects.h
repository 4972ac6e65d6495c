#pragma once

#include "catalog/items/itemref.h"

#include <QStringList>
#include <QVariant>
#include <optional>

// Items as scripts see them: known by unique IDs that hold for one run of the program ("VXCatalog-5",
// "VXCatITEM-5-12", "VXFoundItem-0-7", "VXAnno-5-12-Client"), with values and lists by key.
namespace Script {
// A part of a list; lists can be longer than a message.
struct Page {
    static constexpr quint32 longest = 1'000'000;
    quint64 first = 0;
    quint64 count = longest;
};

ItemRef itemOf(const QString &uniqueID); // null when there is none

// Empty when there is no such object or key. A text, number or truth value; dates are ISO texts, and what an
// item does not have is an empty text.
std::optional<QVariant> valueOf(const QString &uniqueID, const QString &key);
// A result code; empty when there is no such object, the key cannot be changed, or not to such a value.
std::optional<int> setValue(const QString &uniqueID, const QString &key, const QVariant &value);

std::optional<QStringList> elementsOf(const QString &uniqueID, const QString &key, const Page &page);
QStringList uniqueIDs(const ItemList &items, const Page &page);
QStringList catalogList(const Page &page);
QStringList foundItemList(const Page &page);
}

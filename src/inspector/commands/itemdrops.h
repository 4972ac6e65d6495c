#pragma once

#include "catalog/items/itemref.h"

#include <QMimeData>
#include <functional>
#include <optional>

// What a drop on this item would do; null is the database folder. Empty: nothing.
struct Drop {
    Qt::DropAction action;
    std::function<void()> run; // may ask people, and holds all it needs
};
using AddCatalogFile = std::function<void(const QString &path, quint32 folder)>;
std::optional<Drop> dropOn(
    const QMimeData &data, const ItemRef &target, const AddCatalogFile &addCatalogFile);
bool isDragOfValues(const QMimeData &data); // keywords, people or a place, which any file may take

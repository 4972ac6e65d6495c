#pragma once

#include "catalog/items/itemref.h"

#include <QMimeData>
#include <functional>
#include <optional>

// What a drop on this item would do, or empty if nothing. A null item means the database folder.
struct Drop {
    Qt::DropAction action;
    std::function<void()> run; // may ask people; contains everything it needs, so it can run later
};
using AddCatalogFile = std::function<void(const QString &path, quint32 folder)>;
std::optional<Drop> dropOn(
    const QMimeData &data, const ItemRef &target, const AddCatalogFile &addCatalogFile);
// True for keywords, people or a place, which can be dropped on any file.
bool isDragOfValues(const QMimeData &data);

#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/fieldcodes.h"
#include "core/text/textid.h"

#include <functional>
#include <optional>
#include <vector>

class QByteArrayView;

struct UnreadCatalog {
    int error = 0;
    QString name;
};

// Items by one of their stored fields.
struct FieldSearch {
    TextID title; // of the panel that people see meanwhile
    TextID operation; // "Could not <operation>."
    ItemField::Code field;
    std::function<bool(const QByteArrayView &)> matches; // runs on another thread
    std::optional<std::vector<quint32>> catalogs = {}; // none: all
    TextID caption = {}; // of the panel
    UnreadCatalog *unread = nullptr; // the first catalog that couldn't be read; null: it ends the search
};

// Empty after Stop, after a failure, and when an update has renumbered the items meanwhile. Of the last two
// people have been told.
std::optional<ItemList> findItems(const FieldSearch &search);

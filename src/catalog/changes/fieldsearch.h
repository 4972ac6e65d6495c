#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/fieldcodes.h"
#include "core/text/textid.h"

#include <functional>
#include <map>
#include <optional>
#include <vector>

class QByteArrayView;

struct UnreadCatalog {
    int error = 0;
    QString name;
};

// Finds items by the contents of their stored fields.
struct FieldSearch {
    TextID title; // shown in the progress panel
    TextID operation; // completes "Could not <operation>."
    // Tests for each field that may match. They run on another thread.
    std::map<ItemField::Code, std::function<bool(const QByteArrayView &)>> matches;
    std::optional<std::vector<quint32>> catalogs = {}; // none: all
    TextID caption = {}; // of the panel
    UnreadCatalog *unread = nullptr; // the first catalog that couldn't be read; null: it ends the search
};

// Returns nothing after Stop, after an error, or if an update changed the items' IDs meanwhile. Errors and
// updates have already been reported.
std::optional<ItemList> findItems(const FieldSearch &search);

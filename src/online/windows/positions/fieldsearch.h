#pragma once

#include "catalog/items/itemref.h"
#include "catalog/records/fieldcodes.h"
#include "core/text/textid.h"

#include <functional>
#include <optional>
#include <vector>

class QByteArrayView;

// Finds items by the contents of one of their stored fields.
struct FieldSearch {
    TextID title; // shown in the progress panel
    TextID operation; // completes "Could not <operation>."
    ItemField::Code field;
    std::function<bool(const QByteArrayView &)> matches; // called on a worker thread
    std::optional<std::vector<quint32>> catalogs = {}; // if not set, all catalogs
};

// Returns nothing after Stop, after an error, or if an update changed the items' IDs meanwhile. Errors and
// updates have already been reported.
std::optional<ItemList> findItems(const FieldSearch &search);

#pragma once

#include "catalog/records/fieldcodes.h"
#include "core/base/results.h"

#include <QString>
#include <optional>

// Catalogs remember the label that a file had when it was last read or written, in ItemField::Details. So
// they notice when other programs change it, and keep the item's own label until then.
namespace LabelInFile {
constexpr quint16 name = 5;
// A bit of ItemDetail::MoreFlags: people have removed the item's label, but the file still has it.
constexpr quint64 wasRemoved = 1ull << 40;
}

// Does the same as dbSetCatalogItemLabel(). `written` is the name that was also written to the file.
Result setItemLabel(quint32 catalog, quint32 item, int label, const std::optional<QString> &written);

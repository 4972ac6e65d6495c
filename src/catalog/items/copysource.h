#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/catalog.h"
#include "core/base/results.h"
#include "platform/files/copying.h"

// The file or folder of an item, ready to be copied. It doesn't refer to the item, so it stays valid after an
// update.
class CopySource {
public:
    CopySource(const VextalItem &item, const QString &path); // main thread

    const QString &path() const { return m_path; }
    CopySource sidecar(const QString &path) const;
    // Any thread. Returns the same results as desktopResult(), and Result::Cancelled if the observer stopped
    // it.
    Result copyTo(const QString &target, bool replaces, platform::CopyObserver &observer) const;

private:
    QString m_path;
    bool m_isUnpacked;
    CatalogRef m_catalog; // if this is the file of a catalog
};

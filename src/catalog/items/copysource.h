#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/catalog.h"
#include "core/base/results.h"
#include "platform/copying.h"

// The file or folder behind an item, ready to be copied. It holds no item, so it outlasts an update.
class CopySource {
public:
    CopySource(const VextalItem &item, const QString &path); // main thread

    const QString &path() const { return m_path; }
    CopySource sidecar(const QString &path) const;
    // Any thread. Answers as desktopResult() does, and Result::Cancelled when the observer stopped it.
    Result copyTo(const QString &target, bool replaces, platform::CopyObserver &observer) const;

private:
    QString m_path;
    bool m_isUnpacked;
    CatalogRef m_catalog; // whose own file it is
};

#pragma once

#include "catalog/storage/services.h"
#include "core/feedback/alerts.h"
#include "samplelibrary.h"

// A folder of real files that stands for a volume, and its catalogue "Disk" with true sizes and counts. Every
// file holds its path, and so does its thumbnail. The volume is mounted until a test says otherwise.
class SampleVolume {
public:
    SampleVolume(const SampleLibrary &library, const std::vector<SampleFile> &files,
        const std::function<void(NewCatalog &)> &prepare = {});
    ~SampleVolume();

    quint32 id() const { return catalog->itemID(); }
    quint32 id(const QString &path) const; // of the item; 0 when there is none
    ItemRef at(const QString &path) const { return itemAt(catalog, path); }
    QString path(const QString &inside = {}) const;
    QStringList filesOnDisk() const; // sorted, as the next
    QStringList filesInCatalog() const;

    ItemRef catalog;
    bool isMounted = true;
    bool comesWhenAskedFor = false;
    int timesAskedFor = 0;

private:
    QTemporaryDir m_folder;
    const CatalogServices m_servicesBefore = catalogServices();
};

// Stands in for people in front of alerts while it lives.
class AnsweredAlerts {
public:
    explicit AnsweredAlerts(const QString &button = {}); // null: the default one
    ~AnsweredAlerts();

    QString button;
    QList<Alert> shown;
    std::function<void()> meanwhile;
};

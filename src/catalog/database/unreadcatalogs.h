#pragma once

#include "core/base/results.h"

#include <QStringList>
#include <mutex>

// Catalogs and folders that couldn't be read. The library doesn't show them, so people are told.
class UnreadCatalogs {
public:
    explicit UnreadCatalogs(const QString &databaseFolder);
    void add(const QString &path, Result error); // any thread
    void tell() const;

private:
    const QString m_databaseFolder;
    std::mutex m_mutex;
    QStringList m_lines; // with the reasons
};

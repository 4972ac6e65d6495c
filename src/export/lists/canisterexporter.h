#pragma once

#include "core/base/results.h"

#include <QStringList>
#include <vector>

class Progress;

// Writes each catalog as a tree of folders and empty files that have the same names and dates. Existing
// folders and empty files are reused; files with content are never touched. Can run on any thread.
class TavCanisterExporter {
public:
    explicit TavCanisterExporter(Progress &progress)
        : m_progress(progress)
    {
    }

    // If people press Stop, moves everything created for the current catalog to the Trash and returns
    // Result::Cancelled.
    Result exportCatalogs(const std::vector<quint32> &catalogs, const QString &folder);

    const QString &failedPath() const { return m_failedPath; }
    quint64 leftOut() const { return m_leftOut; } // items whose name isn't allowed here or already taken

private:
    struct Place {
        QString path;
        bool isNew = false;
    };

    Result exportOneCatalog(quint32 catalog, const QString &folder);
    Result exportEntireFolder(quint32 catalog, const Place &top); // including all subfolders
    Result make(Place &place, bool isFolder);
    void moveMadeToTrash();
    Result answer(int error, const QString &path, bool isFolder); // logs the error and returns it

    Progress &m_progress;
    quint64 m_done = 0;
    QStringList m_made; // the topmost files and folders created for the current catalog
    bool m_isOurs = false; // true if this or an earlier export created the current catalog's folder
    QString m_failedPath;
    quint64 m_leftOut = 0;
};

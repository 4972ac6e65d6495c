#pragma once

#include "core/base/results.h"

#include <QStringList>
#include <vector>

class Progress;

// Writes each catalogue as a tree of folders and empty files, with its names and dates. What lies there
// already is left as it is: an empty file serves, one with content does not. A job, for any thread.
class TavCanisterExporter {
public:
    explicit TavCanisterExporter(Progress &progress)
        : m_progress(progress)
    {
    }

    // Stop moves what it has made of the current catalogue to the Trash, and answers Result::Cancelled.
    Result exportCatalogs(const std::vector<quint32> &catalogs, const QString &folder);

    const QString &failedPath() const { return m_failedPath; }
    quint64 leftOut() const { return m_leftOut; } // no file can have the name, or another one has it

private:
    struct Place {
        QString path;
        bool isNew = false;
    };

    Result exportOneCatalog(quint32 catalog, const QString &folder);
    Result exportEntireFolder(quint32 catalog, const Place &top); // and all folders in it
    Result make(Place &place, bool isFolder);
    void moveMadeToTrash();
    Result answer(int error, const QString &path, bool isFolder); // and logs it

    Progress &m_progress;
    quint64 m_done = 0;
    QStringList m_made; // of the current catalogue, without what lies in them
    bool m_isOurs = false; // the current catalogue's folder: made now or by an earlier export
    QString m_failedPath;
    quint64 m_leftOut = 0;
};

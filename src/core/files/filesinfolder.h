#pragma once

#include "platform/files.h"

#include <QStringList>
#include <mutex>

// The paths of the files in one folder. People often rename or delete thousands of files in the same one, and
// reading it again for each of them would take minutes. Any thread.
class FilesInFolder {
public:
    static FilesInFolder &singleton();

    QStringList beginningWith(const QString &path);

    // Create this before you rename, move or delete files yourself, so that their folder needn't be read
    // again afterward.
    class OwnChange {
    public:
        explicit OwnChange(const QStringList &paths);
        ~OwnChange();
        OwnChange(const OwnChange &) = delete;
        void add(const QString &path) { m_paths << path; }

    private:
        QStringList m_paths;
        const bool m_isKnown;
    };

private:
    FilesInFolder() = default;
    bool isUpToDate(const QString &path);
    void lookAgainAt(const QStringList &paths);

    std::mutex m_mutex;
    QString m_folder; // ends with "/"
    platform::FileId m_state; // shows whether other programs have changed the folder
    QStringList m_paths; // sorted
};

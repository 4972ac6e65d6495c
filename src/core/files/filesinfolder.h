#pragma once

#include "platform/files/files.h"

#include <QStringList>
#include <array>
#include <chrono>
#include <mutex>

// The paths of the files in a folder. People often rename, move or delete thousands of files together, and
// reading their folder again for each of them would take minutes. Any thread.
class FilesInFolder {
public:
    static FilesInFolder &singleton();

    QStringList beginningWith(const QString &path);

    using Clock = std::chrono::steady_clock;

    // Create this before you rename, move or delete files yourself, so that their folders needn't be read
    // again afterward.
    class OwnChange {
    public:
        explicit OwnChange(const QStringList &paths);
        ~OwnChange() { lookAgain(); }
        OwnChange(const OwnChange &) = delete;
        void add(const QString &path) { m_paths << path; }
        void lookAgain(); // call this if you need the files before the change is complete

    private:
        QStringList m_paths;
        Clock::time_point m_begin = Clock::now();
    };

private:
    struct Folder {
        QString path; // ends with "/"
        platform::FileId state; // shows whether other programs have changed the folder
        QStringList files; // sorted
        Clock::duration readingTime = {};

        bool hasOneOf(const QStringList &paths) const;
        void lookAgainAt(const QString &file);
    };

    FilesInFolder() = default;

    std::mutex m_mutex;
    std::array<Folder, 2> m_folders; // the latest first. Files are moved from one to the other
};

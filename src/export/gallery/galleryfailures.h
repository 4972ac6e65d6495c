#pragma once

#include "core/base/results.h"
#include "core/feedback/filenotes.h"

#include <QString>
#include <atomic>
#include <mutex>
#include <system_error>

// Collects errors from all threads that write a gallery. Writing continues unless the volume is full or gone.
class GalleryFailures {
public:
    // People see this path instead of the hidden one, where the gallery is written.
    void showAs(const QString &hidden, const QString &path);
    void addUnwritten(int error, const QString &path);
    void addMissingFolder(const std::error_code &error, const QString &path);
    void addWithoutPreset(int error, const QString &path);
    void addUnreadAsset(const QString &path); // a file of the template
    void addUnreadable(const QString &name);
    void addDamaged(const QString &name); // its picture is incomplete
    bool mustStop() const { return m_mustStop; }
    void tell() const; // shows nothing if everything went well

private:
    struct Names {
        QString first;
        qsizetype count = 0;

        QString text() const;
    };
    QString shown(const QString &path) const;
    void add(int error, const QString &path);
    void addOrStop(int error, const QString &path);

    QString m_hidden, m_shown; // paths of the gallery that is being written
    std::mutex m_mutex;
    std::atomic<bool> m_mustStop = false;
    int m_error = Result::Ok; // the first error, or the one that stopped the export
    Names m_failed, m_unreadable;
    QList<FileNote> m_damaged;
};

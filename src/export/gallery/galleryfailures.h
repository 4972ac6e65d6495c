#pragma once

#include "core/base/results.h"

#include <QString>
#include <atomic>
#include <mutex>

// What went wrong on any of the threads that write a gallery.
class GalleryFailures {
public:
    void add(int error, const QString &path); // the first one ends the work
    void addUnreadable(const QString &name);
    bool mustStop() const { return m_error != Result::Ok; }
    void tell() const; // one message, or none

private:
    std::mutex m_mutex;
    std::atomic<int> m_error = Result::Ok;
    QString m_path, m_firstUnreadable;
    qsizetype m_unreadable = 0;
};

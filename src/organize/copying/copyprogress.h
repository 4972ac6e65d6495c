#pragma once

#include "core/feedback/listedprogress.h"
#include "platform/files/copying.h"

#include <QDeadlineTimer>
#include <atomic>
#include <optional>

// The entry of a copy in the list of running tasks. Its bar counts bytes, its number counts files. Values set
// on the main thread are displayed by the copying thread, because displaying them on the main thread would
// process events in the middle of the copier's work.
class CopyProgress : public platform::CopyObserver {
public:
    void open(const QString &title, TextID prompt, TextID stopButton); // does nothing if it's already open
    quint32 id() const { return m_row ? m_row->id() : 0; }
    bool isCancelled() const;
    void cancel();
    // Call this only between two copies; if `files` is 0, no number is shown.
    void setRest(quint64 bytes, quint64 files);
    void changeRest(qint64 bytes, qint64 files); // can also be called during a copy

    void beginsFile(const QByteArray &source, quint64 size) override;
    bool goesOnAfter(quint64 moreBytes) override;

private:
    void show();

    std::optional<ListedProgress> m_row;
    std::atomic<quint64> m_total = 0, m_filesLeft = 0;
    quint64 m_copied = 0;
    QByteArray m_file;
    quint64 m_fileSize = 0, m_copiedOfFile = 0;
    QDeadlineTimer m_nextShowing;
};

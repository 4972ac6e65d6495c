#pragma once

#include "core/feedback/listedprogress.h"
#include "platform/copying.h"

#include <QDeadlineTimer>
#include <atomic>
#include <optional>

// The row of a copier in the list of running work: its bar tells bytes, its number files. What the main
// thread sets is shown by the thread that copies, since showing it there would handle events in the copier's
// midst.
class CopyProgress : public platform::CopyObserver {
public:
    void open(const QString &title, TextID prompt, TextID stopButton); // unless it is open
    quint32 id() const { return m_row ? m_row->id() : 0; }
    bool isCancelled() const;
    void cancel();
    void setRest(quint64 bytes, quint64 files); // between two copies; no files: no number
    void changeRest(qint64 bytes, qint64 files); // also during one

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

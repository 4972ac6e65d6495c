#pragma once

#include "core/text/textid.h"
#include "mediatools/converting/conversionorder.h"

#include <QImage>
#include <QObject>
#include <QThreadPool>
#include <functional>
#include <memory>

// A file that is to become another one. It holds no item: an update would make it another one meanwhile.
struct Conversion {
    QString source;
    QString folder = {}; // of the result; null: that of the source
    QString suffix; // of the result, without its point
    std::function<ConversionOrder()> order; // asked for on another thread when its turn has come
    bool copiesMetadata = false; // by exiftool, after ffmpeg
    QString name; // that people see
    quint64 seconds = 0; // 0: unknown
    std::function<QImage()> picture = {}; // asked for when its turn has come
};

// Has ffmpeg convert one file after the other, beside people's other work. Cancel ends them all. A result
// gets its name only when it is whole, and never takes that of another file; people hear of those that
// failed, and of what the new format can't hold. Main thread.
class ConversionQueue {
public:
    // `error` has the status of ffmpeg and what it said.
    ConversionQueue(TextID title, TextID error);

    void add(const QList<Conversion> &files);

private:
    struct Run;
    struct Note {
        QString name, text;
    };

    void startNext(const std::shared_ptr<Run> &run);
    void tellNotes();
    static void tell(const QList<Note> &notes, TextID aboutOne, TextID aboutSeveral);

    const TextID m_title, m_error;
    std::shared_ptr<Run> m_run; // the newest; one that was cancelled may still be ending
    QList<Note> m_failures, m_losses;
    bool m_isTelling = false;
    QThreadPool m_worker;
    QObject m_observer;
};

quint32 secondsFromTimeStamp(const QString &stamp); // "00:01:23.45"

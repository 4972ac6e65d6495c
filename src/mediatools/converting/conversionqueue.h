#pragma once

#include "core/text/textid.h"

#include <QImage>
#include <QObject>
#include <QStringList>
#include <QThreadPool>
#include <functional>
#include <memory>

// A file that is to become another one. It holds no item: an update would make it another one meanwhile.
struct Conversion {
    QString source;
    QString folder = {}; // of the result; null: that of the source
    QString suffix; // of the result, without its point
    QStringList arguments; // of ffmpeg, up to the path of the result
    bool copiesMetadata = false; // by exiftool, after ffmpeg
    QString name; // that people see
    quint64 seconds = 0; // 0: unknown
    std::function<QImage()> picture = {}; // asked for when its turn has come
};

// Has ffmpeg convert one file after the other, beside people's other work. Cancel ends them all. A result
// gets its name only when it is whole, and never takes that of another file; people hear of those that
// failed. Main thread.
class ConversionQueue {
public:
    // `error` has the status of ffmpeg and what it said.
    ConversionQueue(TextID title, TextID error);

    void add(const QList<Conversion> &files);

private:
    struct Run;
    struct Failure {
        QString name, reason;
    };

    void startNext(const std::shared_ptr<Run> &run);
    void tellFailures();

    const TextID m_title, m_error;
    std::shared_ptr<Run> m_run; // the newest; one that was cancelled may still be ending
    QList<Failure> m_failures;
    bool m_isTelling = false;
    QThreadPool m_worker;
    QObject m_observer;
};

quint32 secondsFromTimeStamp(const QString &stamp); // "00:01:23.45"

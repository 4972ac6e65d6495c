#pragma once

#include "core/feedback/filenotes.h"
#include "mediatools/converting/conversionorder.h"

#include <QImage>
#include <QObject>
#include <QThreadPool>
#include <functional>
#include <memory>

// A file to convert. It doesn't refer to a catalog item, because an update could give the item's ID to
// another one.
struct Conversion {
    QString source = {};
    // Finds the source when the conversion starts, and may ask people for its disk. Null if it isn't there.
    std::function<QString()> find = {};
    QString folder = {}; // of the result; null for the source's folder
    QString suffix; // of the result, without the dot
    // Called on a worker thread when the conversion starts.
    std::function<ConversionOrder(const QString &source)> order;
    bool copiesMetadata = false; // what isn't in the source itself: its sidecars, comment and tags
    bool usesExifTool = false; // copies metadata from file to file after ffmpeg has finished
    QString comment = {}; // from the catalog, for disks that can't store any
    QString name; // shown to people
    quint64 seconds = 0; // 0 if unknown
    std::function<QImage()> picture = {}; // called when the conversion starts
};

// Converts files with ffmpeg in the background, one after another. Cancel stops all of them. Results appear
// only when they are complete, and never replace other files. Afterwards, messages list files that failed,
// damaged files of which only a part was converted, and tracks that the new format can't hold. Use this on
// the main thread.
class ConversionQueue {
public:
    // `error` is a text for ffmpeg's exit status and output.
    ConversionQueue(TextID title, TextID error);

    void add(const QList<Conversion> &files);

private:
    struct Run;

    void startNext(const std::shared_ptr<Run> &run);
    void tellNotes();

    const TextID m_title, m_error;
    std::shared_ptr<Run> m_run; // the latest; a canceled one may still be finishing
    QList<FileNote> m_failures, m_incomplete, m_losses;
    bool m_isTelling = false;
    QThreadPool m_worker;
    QObject m_observer;
};

quint32 secondsFromTimeStamp(const QString &stamp); // for "00:01:23.45"

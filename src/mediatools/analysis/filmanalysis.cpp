#include "mediatools/analysis/filmanalysis.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "metadata/client/moviegenerators.h"
#include "vision/vision.h"

#include <QScopeGuard>

namespace {
// Logged in every frame that shows them, not only when they first appear.
struct Vehicle {
    const char *name;
    QStringList labels;
};
const Vehicle vehicles[] = {{"car", {"car", "automobile"}}, {"aircraft", {"aircraft", "airplane"}}};

void logNewThings(const QList<PictureLabel> &labels, const QStringList &before, const QString &time)
{
    bool isFirst = true;
    for (const PictureLabel &label : labels) {
        if (!before.contains(label.name)) {
            if (std::exchange(isFirst, false))
                TavForceLog("frame at " + time);
            TavForceLog(formatText("%@    %.2f", {label.name, label.confidence}));
        }
        for (const Vehicle &vehicle : vehicles) {
            if (vehicle.labels.contains(label.name, Qt::CaseInsensitive))
                TavForceLog(formatText("%@ found at %@", {vehicle.name, time}));
        }
    }
}
}

int analyzeVideoFile(const QString &path, Progress &steps)
{
    constexpr double firstFrame = 1, timeIntervalSeconds = 2;
    constexpr QSize frameSize(640, 640);
    constexpr int mostMissing = 3; // give up after this many in a row, because each can take long
    TavMovieThumbnailGenerator film;
    if (film.setupEngineForFile(path) || !film.canReallyGetAThumbnail()) {
        TavForceLog("Cannot analyze video. No video track in file " + path);
        return Result::EndOfFile;
    }
    const auto atEnd = qScopeGuard(freeVisionMemory);
    QStringList before;
    int framesRead = 0, missing = 0; // the last frames often can't be read
    const double duration = film.movieDurationinSeconds();
    for (double time = firstFrame; time <= duration && !steps.isCancelled(); time += timeIntervalSeconds) {
        const QImage frame = film.movieThumbnailAtSeconds(time, frameSize);
        if (frame.isNull()) {
            if (++missing == mostMissing)
                break;
            continue;
        }
        missing = 0;
        ++framesRead;
        const auto labels = vision().labels(frame);
        if (!labels)
            return Result::Failed;
        logNewThings(*labels, before, movieTimeText(time));
        before.clear();
        for (const PictureLabel &label : *labels)
            before << label.name;
        steps.setDone(quint64(stepsOfFilmAnalysis * time / duration));
    }
    if (steps.isCancelled())
        return Result::Cancelled;
    return framesRead ? Result::Ok : Result::EndOfFile;
}

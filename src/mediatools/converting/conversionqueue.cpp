#include "mediatools/converting/conversionqueue.h"

#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/filenotes.h"
#include "core/feedback/listedprogress.h"
#include "core/feedback/passingnotes.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/resulttext.texts.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/readcheck.h"
#include "core/files/sidecars.h"
#include "core/files/sidecarstocopy.h"
#include "core/files/targetfolder.h"
#include "core/text/strings.h"
#include "core/text/textformats.h"
#include "mediatools/converting/converting.texts.h"
#include "mediatools/converting/sourcetracks.h"
#include "metadata/client/ffmpegconnector.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/riffpacket.h"
#include "platform/files/unfinished.h"
#include "platform/system/childprocess.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <atomic>
#include <cerrno>
#include <ctime>
#include <deque>
#include <optional>
#include <thread>

struct ConversionQueue::Run {
    explicit Run(TextID title)
        : progress({.title = title(), .stopButton = Text::Cancel}, ListedProgress::Pause::Impossible)
    {
    }

    struct Waiting {
        Conversion file;
        std::shared_ptr<const TargetFolder> target; // null for the source's folder
    };

    ListedProgress progress;
    std::deque<Waiting> waiting;
    qsizetype done = 0, total = 0;
    QMap<QString, qsizetype> converted; // the number of new files; the key is the folder that people chose
};

namespace {
// Changes the name if it's too long or if the folder's volume refuses it.
QString pathWithin(const QString &folder, const QString &base, const QString &ending)
{
    constexpr qsizetype longestName = 255;
    const QByteArray cut = cutUtf8(base.toUtf8(), longestName - ending.toUtf8().size());
    return feAcceptedPath(folder + '/' + fileNameText(cut) + ending);
}

QString dateForName()
{
    char text[64];
    const std::time_t now = std::time(nullptr);
    std::tm local = {};
    ::localtime_r(&now, &local);
    // Memory cards and many network shares don't allow colons.
    return QString::fromLatin1(
        text, qsizetype(std::strftime(text, sizeof text, "%Y-%m-%d %H.%M.%S %z", &local)));
}

// If the name is taken, appends the date and saves the result next to the source, unless that's on a
// read-only disk.
QString pathForResult(const Conversion &file)
{
    const QFileInfo source(file.source);
    const QString suffix = '.' + file.suffix, folder = file.folder.isNull() ? source.path() : file.folder;
    QString path = pathWithin(folder, source.completeBaseName(), suffix);
    const QString dated = " - " + dateForName();
    for (int number = 1; feFileExists(path); ++number) {
        const QString ending = number == 1 ? suffix : ' ' + QString::number(number) + suffix;
        path = pathWithin(
            feCanWrite(source.path()) ? source.path() : folder, source.completeBaseName(), dated + ending);
    }
    return path;
}

void showTime(const QByteArray &said, quint64 seconds, ListedProgress &progress)
{
    const qsizetype begin = said.lastIndexOf("time=") + 5, end = said.indexOf(' ', begin);
    if (begin < 5 || end < 0 || said.at(begin) == '-')
        return;
    const QString stamp = QString::fromUtf8(said.mid(begin, end - begin));
    if (const quint32 amount = secondsFromTimeStamp(stamp); amount && seconds)
        progress.setBar(amount, seconds);
    progress.setItemName(stamp);
}

struct FfmpegRun {
    int status = -1; // the exit status; -1 if there is none
    QByteArray said = {};
    bool complainsAboutSource = false;
    bool foundLoss = false; // in a source
};

// True if ffmpeg reports trouble with reading one of its sources.
bool hasComplaint(const QByteArray &said, const QStringList &sources)
{
    // ffmpeg 6.1 and newer don't write the path in all of these messages.
    return said.contains("Error during demuxing: ") || said.contains("corrupt input packet")
        || std::ranges::any_of(
            sources, [&](const QString &path) { return said.contains(path.toUtf8() + ": "); });
}

// True if ffmpeg reports that a part of a source is missing. It still converts the rest and returns 0.
bool tellsOfLoss(const QByteArray &said, const QStringList &sources)
{
    static constexpr QByteArrayView reports[] = {
        ": partial file", "File ended prematurely", "filesize and duration do not match"};
    // After damage in the middle of a FLAC file, the numbers of its frames don't fit together.
    static constexpr QByteArrayView reportsOfFlac[] = {
        "input is backward in time", "non monotonically increasing dts", "Non-monoton"};
    const auto isReported = [&](QByteArrayView report) { return said.contains(report); };
    const auto isFlac = [](const QString &path) { return path.endsWith(".flac", Qt::CaseInsensitive); };
    return std::ranges::any_of(reports, isReported)
        || (std::ranges::all_of(sources, isFlac) && std::ranges::any_of(reportsOfFlac, isReported));
}

FfmpegRun runFfmpeg(
    const ConversionOrder &order, const QString &result, quint64 seconds, ListedProgress &progress)
{
    constexpr int lookForCancelMs = 100;
    constexpr qsizetype longestReport = 64 << 10; // ffmpeg can print endless warnings about damaged videos
    const auto ffmpeg = platform::ChildProcess::start(ffmpegConnector::sharedManager().ffmpegPath(),
        order.arguments + QStringList{result},
        platform::ChildProcess::Errors | platform::ChildProcess::Offline, {}, order.input);
    FfmpegRun run;
    if (!ffmpeg)
        return run;
    int error = 0;
    while ((error == 0 || error == ETIMEDOUT) && !progress.isCancelled()) {
        error = ffmpeg->readBoth(nullptr, &run.said, lookForCancelMs);
        run.complainsAboutSource = run.complainsAboutSource || hasComplaint(run.said, order.sources);
        run.foundLoss = run.foundLoss || tellsOfLoss(run.said, order.sources);
        run.said = run.said.last(std::min(run.said.size(), longestReport));
        if (error == 0)
            showTime(run.said, seconds, progress);
    }
    while (run.status == -1 && !progress.isCancelled())
        run.status = ffmpeg->wait(lookForCancelMs);
    return run;
}

// If a disk can't be read, ffmpeg ends the result there and still returns 0. It says the same about some
// damaged files on sound disks, whose readable part people want. So only reading the source again tells.
Result whySourceIsUnread(const FfmpegRun &run, const ConversionOrder &order, const Progress &progress)
{
    if (!run.complainsAboutSource)
        return Result::Ok;
    for (const QString &path : order.sources) {
        if (const Result error = checkReading(path, wholeFile, [&] { return progress.isCancelled(); }))
            return error;
    }
    return Result::Ok;
}

// If the disk is full, ffmpeg may fail to write the end of a file and still return 0.
bool endedWell(const FfmpegRun &run)
{
    return run.status == 0 && !run.said.contains("\nError writing trailer of ")
        && !run.said.contains("\nError closing file ");
}

// Returns the last lines of ffmpeg's output, without progress and file descriptions.
QString lastWords(const QByteArray &said)
{
    constexpr qsizetype mostLines = 4;
    static const QRegularExpression lineEnd("[\r\n]+");
    static const QRegularExpression noise(
        "^ |^$|time=.*bitrate=|^video:.*audio:|^Conversion failed|^Press \\[q|"
        "^Stream mapping|^(In|Out)put #|^ffmpeg version");
    QStringList lines = QString::fromUtf8(said).split(lineEnd);
    lines.removeIf([](const QString &line) { return noise.match(line).hasMatch(); });
    return lines.mid(std::max<qsizetype>(lines.size() - mostLines, 0)).join('\n');
}

QString whyNotConverted(const Conversion &file, int status, const QByteArray &said, TextID error)
{
    const QByteArray source = file.source.toUtf8().toLower() + ": ";
    const struct {
        QByteArray words;
        QString reason;
    } known[] = {
        {"codec not currently supported in container", Text::CodecNotInContainer()},
        {"only supported in mp4", Text::CodecNotInContainer()},
        {"no space left on device", resultText(Result::OutOfSpace)},
        {"permission denied", resultText(Result::NoWritePermission)},
        {"read-only file system", resultText(Result::NoWritePermission)},
        {"matches no streams",
            file.suffix == "srt" ? Text::FilmHasNoSubtitles() : Text::NothingForNewFormat()},
        {"does not contain any stream", Text::NothingForNewFormat()},
        {source + "invalid data found", Text::FileIsNotReadable()},
        // Messages about truncated files:
        {source + "end of file", Text::FileIsNotReadable()},
        {source + "input/output error", Text::FileIsNotReadable()},
        {source + "invalid argument", Text::FileIsNotReadable()},
    };
    // Newer versions of ffmpeg don't write the path there.
    const QByteArray lower = said.toLower().replace("error opening input: ", source);
    for (const auto &[words, reason] : known) {
        if (lower.contains(words))
            return reason;
    }
    return error(status, lastWords(said));
}

Result giveName(const QString &hidden, QString &path)
{
    const Result error = feMoveItem(hidden, path);
    if (error != Result::FileExistsAlready) // it may have been taken meanwhile
        return error;
    const QFileInfo wanted(path);
    path =
        wanted.path() + '/' + feGetUniqueFileName(wanted.path(), wanted.completeBaseName(), wanted.suffix());
    return feMoveItem(hidden, path);
}

// What people write about most films is in a sidecar. Returns false if the new file doesn't get all of it.
bool copySidecars(const QString &source, const QString &made)
{
    QStringList sidecars = sidecarsWithValues(source);
    sidecars.removeIf([&](const QString &sidecar) {
        return leadsElsewhere(sidecar) || !ask<Sidecars>()->belongsTo(sidecar, source);
    });
    const auto copyContent = [](const QString &sidecar, const QString &path) {
        QByteArray content;
        const Result error = feLoadFile(sidecar, &content);
        return error ? error : feSaveFile(path, content);
    };
    const auto copies = SidecarsToCopy(sidecars, source, made).follow(copyContent);
    return std::ranges::all_of(copies, [](const SidecarsToCopy::Copy &copy) {
        copy.result.logFailure("copying the sidecar of a converted file");
        return copy.result == Result::Ok;
    });
}

// Returns false if the new file can't have the comment and tags of the old one.
bool copyCommentAndTags(const Conversion &file, const QString &made)
{
    const QString inFile = feCopyFinderComment(file.source),
                  comment = inFile.isNull() ? file.comment : inFile;
    const QString tags = feCopyItemTags(file.source, false);
    Result error = comment.isEmpty() ? Result() : feWriteFinderComment(made, comment, false);
    if (!error && !tags.isEmpty())
        error = feWriteItemTags(made, tags);
    error.logFailure("copying the comment and tags of a converted file");
    return !error;
}

// Adds what ffmpeg can't write, and notes in `order.leftOut` what still didn't get into the file.
void completeMetadata(
    const Conversion &file, const QString &hidden, ConversionOrder &order, const Progress &progress)
{
    if (file.usesExifTool) {
        const Result result = exifToolCopyMetaData(file.source, hidden, progress);
        if (result)
            TavLog(formatText("exifToolCopyMetaData result %i for: %@", {int(result), file.source}));
        // exiftool can't write to other formats. For those, ffmpeg has copied what they can hold.
        if (result && QStringList{"mov", "mp4", "m4a"}.contains(file.suffix))
            order.leftOut << Text::SomeMetadata();
    }
    if (const Result error = order.id3.isEmpty() ? Result() : addChunkToRiff(hidden, "id3 ", order.id3)) {
        error.logFailure("adding tags to a WAV");
        order.leftOut << Text::TagsAndCover();
    }
}

// MP3, AAC and AC-3 files don't say how long they are, so catalogs can only estimate it.
bool hasExactLength(const QString &path)
{
    return !QStringList{"mp3", "mp2", "aac", "ac3"}.contains(QFileInfo(path).suffix().toLower());
}

// A note if a part of the source is missing in the new file.
std::optional<FileNote> missingPart(const Conversion &file, const FfmpegRun &run, const QString &made)
{
    constexpr double inaccuracy = 0.01;
    // A film's sound or subtitles may end before its picture.
    const bool isComparable = fteIsMovieSuffix(file.source) == fteIsMovieSuffix(made);
    const double seconds = isComparable && file.seconds ? secondsOf(made) : 0;
    const bool isShorter = seconds > 0 && seconds + 1 < double(file.seconds) * (1 - inaccuracy);
    if (!run.foundLoss && !lacksItsEnd(file.source) && !(isShorter && hasExactLength(file.source)))
        return {};
    const auto text = [](double length) { return PMRStringMakeDurationString(quint32(length)); };
    return FileNote{file.name,
        isShorter ? Text::ShorterThanSource(text(seconds), text(double(file.seconds))) : QString()};
}

struct Outcome {
    QString failure = {}; // the reason; null after success and after Cancel
    std::optional<FileNote> missing = {};
};

Outcome convert(const Conversion &file, ConversionOrder &order, ListedProgress &progress, TextID errorText)
{
    QString path = pathForResult(file);
    platform::UnfinishedFile unfinished(
        platform::hiddenNameBeside(fileSystemPath(path)) + '.' + file.suffix.toUtf8());
    const QString hidden = fileNameText(unfinished.path());
    FfmpegRun run = runFfmpeg(order, hidden, file.seconds, progress);
    const Result unread = whySourceIsUnread(run, order, progress);
    const bool isWhole = endedWell(run) && !unread;
    if (isWhole)
        completeMetadata(file, hidden, order, progress);
    Result error = Result::Cancelled;
    Outcome outcome;
    if (isWhole && !progress.isCancelled()) {
        outcome.missing = missingPart(file, run, hidden);
        error = giveName(hidden, path);
        outcome.failure = error ? resultText(error) : QString();
        if (!error && file.copiesMetadata && ask<Sidecars>()->mayHaveOne(path)) { // not subtitles
            const bool hasSidecars = copySidecars(file.source, path),
                       hasNotes = copyCommentAndTags(file, path);
            if (!hasSidecars || !hasNotes)
                order.leftOut << Text::SomeMetadata();
        }
    } else if (!progress.isCancelled()) {
        run.said.replace(hidden.toUtf8(), path.toUtf8());
        TavForceLog(formatText("Error %i converting %@. Output: %@",
            {unread ? int(unread) : run.status, file.source, QString::fromUtf8(run.said)}));
        outcome.failure =
            unread ? resultText(unread) : whyNotConverted(file, run.status, run.said, errorText);
    }
    if (error)
        unfinished.giveUp();
    return outcome;
}
}

quint32 secondsFromTimeStamp(const QString &stamp)
{
    constexpr qsizetype shortestStamp = 8;
    if (stamp.size() < shortestStamp)
        return 0;
    const auto number = [&](qsizetype at) { return QStringView(stamp).mid(at, 2).toUInt(); };
    return number(0) * 3600 + number(3) * 60 + number(6);
}

ConversionQueue::ConversionQueue(TextID title, TextID error)
    : m_title(title)
    , m_error(error)
{
    m_worker.setMaxThreadCount(1);
    Notifications::center().observe(Notify::Quitting, &m_observer, [this] {
        if (m_run)
            m_run->progress.cancel();
        m_worker.waitForDone(); // the worker deletes its unfinished file first
    });
}

void ConversionQueue::add(const QList<Conversion> &files)
{
    if (files.isEmpty())
        return;
    const bool goesOn = m_run && !m_run->progress.isCancelled();
    if (!goesOn)
        m_run = std::make_shared<Run>(m_title);
    for (const Conversion &file : files) {
        const bool hasFolder = !file.folder.isNull();
        m_run->waiting.push_back(
            {file, hasFolder ? std::make_shared<const TargetFolder>(file.folder) : nullptr});
    }
    m_run->total += files.size();
    if (!goesOn)
        startNext(m_run);
}

// This looks into the file, and a hanging server may take a minute to answer. Nobody waits for it after a
// cancel.
static ConversionOrder orderOf(const Conversion &file, const Progress &progress)
{
    struct Look {
        ConversionOrder order;
        std::atomic<bool> isDone = false;
    };
    constexpr std::chrono::milliseconds betweenLooks(5);
    const auto look = std::make_shared<Look>();
    std::thread([look, work = file.order, source = file.source] {
        look->order = work(source);
        look->isDone = true;
    }).detach();
    while (!look->isDone) {
        if (progress.isCancelled())
            return {};
        std::this_thread::sleep_for(betweenLooks);
    }
    return look->order;
}

void ConversionQueue::startNext(const std::shared_ptr<Run> &run)
{
    if (run->waiting.empty() || run->progress.isCancelled()) {
        run->progress.remove(); // do this now, because an open alert may keep `run` alive
        for (const auto &[folder, count] : std::exchange(run->converted, {}).asKeyValueRange())
            tellWhereFilesAre(count, folder, Text::OneFileConverted, Text::FilesConverted);
        if (m_run == run)
            m_run.reset();
        return;
    }
    auto [file, target] = std::move(run->waiting.front());
    run->waiting.pop_front();
    if (file.find)
        file.source = file.find();
    const QString caption =
        run->waiting.size() < 2 ? file.name : Text::FileNumberOfMany(file.name, run->done, run->total);
    const QImage picture = file.picture ? file.picture() : QImage();
    m_worker.start([this, run, file = file, target = target, caption, picture] {
        run->progress.setCaption(caption);
        run->progress.setPicture(picture);
        run->progress.setItemName({});
        run->progress.setBar(0, file.seconds);
        run->progress.setIndeterminate(file.seconds == 0);
        const bool isThere = !file.source.isNull();
        ConversionOrder order = isThere ? orderOf(file, run->progress) : ConversionOrder();
        Outcome outcome;
        if (!run->progress.isCancelled()) {
            outcome = !isThere                 ? Outcome{resultText(Result::FileNotFound)}
                : target && !target->isThere() ? Outcome{Text::ReasonFolderIsGone(file.folder)}
                                               : convert(file, order, run->progress, m_error);
        }
        const QString leftOut = run->progress.isCancelled() ? QString() : order.leftOut.join('\n');
        RunLoop::onMain(
            [this, run, name = file.name, folder = file.folder, outcome, leftOut] {
                ++run->done;
                if (outcome.failure.isNull() && !folder.isNull() && !run->progress.isCancelled())
                    ++run->converted[folder];
                startNext(run);
                if (!outcome.failure.isNull())
                    m_failures << FileNote{name, outcome.failure};
                else if (!leftOut.isEmpty())
                    m_losses << FileNote{name, leftOut};
                if (outcome.failure.isNull() && outcome.missing)
                    m_incomplete << *outcome.missing;
                tellNotes();
            },
            false);
    });
}

// Shows one alert at a time. Notes that arrive meanwhile go into the next one.
void ConversionQueue::tellNotes()
{
    while (
        !m_isTelling && !(m_failures.isEmpty() && m_losses.isEmpty() && (m_run || m_incomplete.isEmpty()))) {
        const QScopedValueRollback telling(m_isTelling, true);
        tellAboutFiles(std::exchange(m_failures, {}), Text::OneFileNotConverted, Text::FilesNotConverted);
        if (!m_run) // one message after the work is enough
            tellAboutFiles(std::exchange(m_incomplete, {}), Text::OneFileIncomplete, Text::FilesIncomplete);
        tellAboutFiles(std::exchange(m_losses, {}), Text::OneFileLacksTracks, Text::FilesLackTracks);
    }
}

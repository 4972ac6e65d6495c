/*
 * Asks MusicBrainz and two picture services about a disc and puts the answers into a caAudioCD.
 * Requests block the calling thread and are given a function that tells them when the Progress is
 * cancelled. The lookup has to come before the cover, because it fills in the ASIN, the release ID
 * and the cover flag that loadCoverArt() tests. The barcode search does both for the release as a
 * whole and then splits it into discs.
 */
#include "cataloging/discs/discservices.h"

#include "cataloging/discs/discprefs.h"
#include "cataloging/discs/discs.texts.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/web/webrequest.h"
#include "metadata/client/helperpicture.h"

#include <mutex>
#include <thread>

using namespace std::chrono_literals;

namespace {
QUrl addressOf(const Pref<QString> &service, const QString &path, const QString &value)
{
    QString address = service.get().trimmed();
    if (address.isEmpty())
        address = service.byDefault();
    // The paths begin with a slash, so one at the end of the stored address would be doubled.
    while (address.endsWith('/'))
        address.chop(1);
    // The encoding keeps characters such as '/', '?' or '&' in the value from changing the path or
    // the query.
    return QUrl(address + path.arg(QString::fromLatin1(QUrl::toPercentEncoding(value))));
}

std::function<bool()> until(const Progress &progress)
{
    // Holds a reference, so the function must not outlive the Progress.
    return [&progress] { return !progress.isCancelled(); };
}

// The service allows one request per second, for all threads together.
void waitForTurn(const std::function<bool()> &isWanted)
{
    constexpr std::chrono::milliseconds betweenRequests = 1s, betweenLooks = 50ms;
    static std::mutex mutex;
    static std::chrono::steady_clock::time_point nextTurn;
    // The lock covers only the booking of a turn, not the wait, so that other threads can book
    // theirs meanwhile. Three calls at the same moment get turns after 0, 1 and 2 seconds. A
    // cancelled call returns early, but its turn stays booked.
    std::unique_lock lock(mutex);
    const auto turn = std::max(nextTurn, std::chrono::steady_clock::now());
    nextTurn = turn + betweenRequests;
    lock.unlock();
    while (isWanted() && std::chrono::steady_clock::now() < turn)
        std::this_thread::sleep_for(betweenLooks);
}

WebAnswer askMusicBrainz(const QString &path, const QString &value, const Progress &progress)
{
    constexpr int tooManyRequests = 503;
    const WebRequest request{addressOf(Prefs::musicBrainzAddress, path, value)};
    if (Prefs::logMusicBrainzData.get())
        TavLog(formatText("musicBrainz urlString is: %@", {request.url.toString(QUrl::FullyEncoded)}));
    WebAnswer answer;
    // Only a 503 leads to a second try, and that one waits for a turn of its own. If it fails too,
    // the caller gets the second answer. If people cancel before the first try, the answer is
    // still a default one.
    for (int tries = 2; tries > 0 && !progress.isCancelled(); --tries) {
        waitForTurn(until(progress));
        answer = waitForWeb(request, until(progress));
        if (answer.status != tooManyRequests)
            break;
    }
    if (Prefs::logMusicBrainzData.get())
        TavLog(formatText("musicBrainz replyString: %@", {QString::fromUtf8(answer.body)}));
    return answer;
}

// If the service doesn't know a disc, it answers with an error and an explanation.
bool hasConnection(const WebAnswer &answer)
{
    constexpr int notFound = 404;
    return answer.isGood() || answer.status == notFound;
}

FilePicture pictureAt(const QUrl &address, const Progress &progress)
{
    constexpr qint64 largestPicture = 64 << 20;
    constexpr int iconSize = 256;
    const WebAnswer answer = waitForWeb({address, 60s, largestPicture, false}, until(progress));
    return answer.isGood() ? loadImageFromData(answer.body, iconSize, until(progress)) : FilePicture();
}

void getAmaCover(caAudioCD &disc, const Progress &progress)
{
    constexpr int placeholderSize = 128; // smaller pictures mean that the shop has none
    for (const char *path : {"/images/P/%1.00._SCRMZZZZZZ_.jpg", "/images/P/%1.00.LZZZZZZZ.jpg"}) {
        const FilePicture picture = pictureAt(addressOf(Prefs::shopImageAddress, path, disc.asin), progress);
        // Both sides must be too small: a picture of 100 x 140 is kept. Otherwise the next path is
        // tried.
        if (picture.fileSize.width() < placeholderSize && picture.fileSize.height() < placeholderSize)
            continue;
        disc.coverArt = picture.image;
        return;
    }
}

QUrl addressInCoverArtInfo(const QString &reply)
{
    // Searches the reply as plain text and takes everything up to the next quotation mark. An
    // "http:" address wins even if an "https:" one comes earlier; the colon keeps the two apart.
    const qsizetype plain = reply.indexOf("http:");
    const qsizetype start = plain < 0 ? reply.indexOf("https:") : plain;
    const qsizetype end = reply.indexOf('"', qMax<qsizetype>(0, start));
    return start < 0 || end < 0 ? QUrl() : QUrl(reply.sliced(start, end - start));
}

void getCoverArtArchiveCover(caAudioCD &disc, Progress &progress)
{
    progress.setCaption(Text::LookingForCover());
    const WebAnswer info =
        waitForWeb({addressOf(Prefs::coverArchiveAddress, "/release/%1", disc.releaseID)}, until(progress));
    const QUrl address = info.isGood() ? addressInCoverArtInfo(QString::fromUtf8(info.body)) : QUrl();
    if (address.isEmpty())
        return;
    progress.setCaption(Text::LoadingCover());
    disc.coverArt = pictureAt(address, progress).image;
}
}

LookupResult readMusicBrainzData(caAudioCD &disc, const Progress &progress)
{
    if (disc.musicBrainzID.isEmpty())
        return LookupResult::Unknown;
    if (Prefs::logMusicBrainzData.get())
        TavLog(formatText("musicBrainzID is: %@", {disc.musicBrainzID}));
    const WebAnswer answer = askMusicBrainz(
        "/ws/2/discid/%1?inc=release-groups+recordings+isrcs+labels+artists", disc.musicBrainzID, progress);
    // Must come before the test of the connection, or a request that people stopped could be
    // reported as a connection error.
    if (progress.isCancelled())
        return LookupResult::Cancelled;
    if (!hasConnection(answer)) {
        TavLog(formatText("Cannot connect to MusicBrainz database: %@", {answer.error}));
        return LookupResult::NoConnection;
    }
    // This can also be the text of a 404, which holds no track list and so ends as Unknown.
    const QString reply = QString::fromUtf8(answer.body);
    if (processMusicBrainzResult(reply, disc))
        return LookupResult::Found;
    constexpr qsizetype enoughToRead = 300;
    const char *what = reply.contains("<error>") ? "MusicBrainz error: %@" : "MusicBrainz empty result: %@";
    TavLog(formatText(what, {reply.left(enoughToRead)}));
    return LookupResult::Unknown;
}

void loadCoverArt(caAudioCD &disc, Progress &progress)
{
    if (!disc.asin.isEmpty() && !Prefs::shopImageAddress.get().isEmpty()) {
        progress.setCaption(Text::LoadCoverArt());
        getAmaCover(disc, progress);
    }
    // The archive is asked only if the shop gave no picture and MusicBrainz said that there is
    // one, which saves a useless request.
    if (disc.coverArt.isNull() && disc.hasCoverArtFromMusicBrainz && !disc.releaseID.isEmpty())
        getCoverArtArchiveCover(disc, progress);
}

ReleaseOfBarcode releaseForBarcode(const QString &barcode, bool wantsCoverArt, Progress &progress)
{
    // Sorts out why a step gave nothing: cancelled, no connection, or an answer without a usable
    // release. The last is the default result, Unknown.
    const auto failure = [&](const WebAnswer &answer) -> ReleaseOfBarcode {
        if (progress.isCancelled())
            return {LookupResult::Cancelled, {}, {}};
        if (hasConnection(answer))
            return {};
        TavLog(formatText("MusicBranz for barcode %@: error: %@", {barcode, answer.error}));
        return {LookupResult::NoConnection, answer.error, {}};
    };
    progress.setCaption(Text::ContactForBarcode());
    const WebAnswer found = askMusicBrainz("/ws/2/release/?query=barcode:%1", barcode, progress);
    const FoundRelease release = releaseInReply(QString::fromUtf8(found.body));
    if (!found.isGood() || (release.title.isEmpty() && release.performer.isEmpty()))
        return failure(found);
    progress.setItemName(formatText("%@ - %@", {release.performer, release.title}), Progress::Shown::AtOnce);
    if (release.id.isEmpty())
        return {};

    progress.setCaption(Text::GettingDiscData());
    const WebAnswer answer =
        askMusicBrainz("/ws/2/release/%1?inc=artist-credits+discids+recordings+isrcs", release.id, progress);
    const QString reply = QString::fromUtf8(answer.body);
    caAudioCD common;
    // The values from the search go in first, and processMusicBrainzResult() keeps a title and
    // year that are already set. `common` has no tracks, so that call fills only what belongs to
    // the whole release.
    common.diskName = release.title;
    common.diskYear = release.year;
    common.barcode = barcode;
    if (!answer.isGood() || !processMusicBrainzResult(reply, common))
        return failure(answer);
    // Loaded once here, before discsOfRelease() copies `common` for each disc.
    if (wantsCoverArt) {
        progress.setCaption(Text::LoadCoverArtOfRelease());
        loadCoverArt(common, progress);
    }
    if (progress.isCancelled())
        return failure(answer);
    const QList<caAudioCD> discs = discsOfRelease(reply, common);
    return {discs.isEmpty() ? LookupResult::Unknown : LookupResult::Found, {}, discs};
}

/*
 * Turns the audio CD of a volume into a new catalog. One caAudioCD passes through the steps of
 * scanDisc(): the drive fills it, then disc codes, MusicBrainz and Finder titles add to it, and
 * store() hands it on with a callback that makes the sound previews. Placeholder names come after
 * these sources, so that they take just the names still empty. The question about a duplicate goes
 * to the main thread, and the outcome comes back as a result code.
 */
#include "cataloging/discscan.h"

#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/discs/disccatalog.h"
#include "cataloging/discs/discdrive.h"
#include "cataloging/discs/discprefs.h"
#include "cataloging/discs/discservices.h"
#include "core/feedback/alerts.h"
#include "core/feedback/mainthreadanswer.h"
#include "core/feedback/passingnotes.h"
#include "core/files/temporaryfolder.h"
#include "metadata/client/helperclient.h"

namespace {
void askMusicBrainz(caAudioCD &disc, bool tellsPeople, Progress &progress)
{
    progress.setIndeterminate(true);
    progress.setCaption("MusicBrainz...");
    const LookupResult result = readMusicBrainzData(disc, progress);
    progress.setIndeterminate(false);
    if (!tellsPeople || result == LookupResult::Found || result == LookupResult::Cancelled)
        return;
    tellInPassing(result == LookupResult::Unknown ? Text::NoInformationAboutDisc() : Text::NoMusicBrainz());
}

void nameWhatHasNoName(caAudioCD &disc)
{
    if (disc.diskName.isEmpty())
        disc.diskName = Text::AudioCDWithoutName();
    // Data tracks keep their empty name. The index starts at 0 and the numbers at 1, so an unnamed
    // first track becomes number 1.
    for (qsizetype i = 0; i < disc.tracks.size(); ++i) {
        if (!disc.tracks[i].isData && disc.tracks[i].name.isEmpty())
            disc.tracks[i].name = Text::TrackWithoutName(i + 1);
    }
}

quint32 previewSeconds()
{
    for (const auto &[stored, seconds] : discPreviewLengths) {
        if (stored == Prefs::discPreviews.get())
            return seconds;
    }
    // A stored preference that matches no entry counts as no previews, because store() takes 0
    // that way.
    return 0;
}

int store(const caAudioCD &disc, const DiscDrive &drive, const catSettingsBlock &request, Progress &progress,
    NewCatalog &catalog)
{
    const quint32 seconds = previewSeconds();
    if (seconds == 0)
        return aCDStoreNewCatalog(disc, request, {}, catalog);
    progress.setCaption("Catalog Audio Previews...");
    const auto isWanted = [&] { return !progress.isCancelled(); };
    // Locals are destroyed in reverse order, so the helper goes before the folder with its sound
    // files.
    const TemporaryFolder folder;
    const CrashGuard helper = crashGuardInit([&] { return progress.isCancelled(); });
    // Tracks count from 1, so 2 are shown as done while track 3 is read. After people cancel, or
    // if the helper fails, a track gets an empty preview instead of ending the storing.
    const auto preview = [&](quint32 track) {
        progress.setDone(track - 1);
        cgSimpleResult found;
        const QString sound =
            isWanted() ? drive.soundOfTrack(disc, track, seconds, folder.path(), isWanted) : QString();
        if (!sound.isEmpty() && crashGuardAddAudioPreview(*helper, sound, seconds, &found) != 0)
            return QByteArray();
        return found.audioThumbnail;
    };
    return aCDStoreNewCatalog(disc, request, preview, catalog);
}

int scanDisc(const catSettingsBlock &request, Progress &progress, NewCatalog &catalog)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(request.volumePath);
    if (!volume)
        return Result::NoSuchVolume;
    const DiscDrive drive(*volume);
    caAudioCD disc = drive.read();
    if (disc.tracks.isEmpty())
        return Result::Failed;
    progress.setTotal(quint64(disc.tracks.size()));
    progress.setIndeterminate(false);
    if (Prefs::readDiscCodes.get()) {
        progress.setCaption("ISRC...");
        drive.readISRCandMCN(disc, progress);
    }
    if (Prefs::askMusicBrainz.get())
        askMusicBrainz(disc, request.interactive, progress);
    // Comes after the lookups because the search for duplicates also uses the barcode and release
    // ID. A missing answer counts as no.
    if (progress.isCancelled()
        || !answerOfMainThread([=] { return mayCatalogDisc(disc, request); }, progress).value_or(false))
        return Result::Cancelled;

    progress.setCaption({});
    // A single named track is enough to skip this. It has to precede nameWhatHasNoName(), which
    // leaves no audio track without a name.
    if (std::ranges::all_of(disc.tracks, &QString::isEmpty, &DiscTrack::name)) // CD-Text may have only codes
        drive.readFinderTitles(disc);
    nameWhatHasNoName(disc);
    if (Prefs::loadDiscCovers.get())
        loadCoverArt(disc, progress);
    // The last point where cancelling drops the disc. Later, it just ends the previews.
    if (progress.isCancelled())
        return Result::Cancelled;
    return store(disc, drive, request, progress, catalog);
}
}

ScanResult scanAudioDisc(const catSettingsBlock &request, Progress &progress)
{
    ScanResult scan;
    try {
        scan.result = scanDisc(request, progress, scan.catalog);
    } catch (const std::bad_alloc &) {
        scan.result = Result::OutOfMemory;
    }
    return scan;
}

static QString nullWhenEmpty(const QString &text)
{
    return text.isEmpty() ? QString() : text;
}

std::optional<quint32> catalogOfDisc(const caAudioCD &disc)
{
    quint32 catalog = 0;
    const int error = dbFindDuplicateAudioCD(
        disc.cddbID(), nullWhenEmpty(disc.barcode), nullWhenEmpty(disc.releaseID), &catalog);
    // Any error counts as no existing catalog, so mayCatalogDisc() then agrees without asking.
    return error ? std::nullopt : std::optional(catalog);
}

bool mayCatalogDisc(const caAudioCD &disc, const catSettingsBlock &request)
{
    const std::optional<quint32> existing = catalogOfDisc(disc);
    if (!existing)
        return true;
    // When nobody can be asked, Ask works like a refusal: only MakeNew gives true here.
    if (request.duplicateMode != DuplicateMode::Ask || !request.interactive)
        return request.duplicateMode == DuplicateMode::MakeNew;
    return confirm(Text::DiscIsCataloged(dbGetCatalogString(*existing, CatalogString::Name)),
        Text::SecondCatalogOfDisc(), Text::MakeSecondCatalog, Stakes::Low);
}

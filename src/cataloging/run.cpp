#include "cataloging/run.h"

#include "catalog/database/database.texts.h"
#include "catalog/database/serialnumbers.h"
#include "catalog/items/items.texts.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/discscan.h"
#include "cataloging/folders/emptiedfolders.h"
#include "cataloging/folders/firstnames.h"
#include "cataloging/folders/losttexts.h"
#include "cataloging/handover.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/request/waitingupdates.h"
#include "cataloging/update/sidecarmoves.h"
#include "cataloging/volumes/volumefacts.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/programend.h"
#include "core/base/runloop.h"
#include "core/feedback/patientmessages.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "platform/files/patientquestions.h"

#include <QCoreApplication>
#include <pthread.h>
#include <thread>

static std::vector<std::shared_ptr<CatalogingRun>> &runs()
{
    static std::vector<std::shared_ptr<CatalogingRun>> all;
    return all;
}

CatalogingRun::CatalogingRun(const catSettingsBlock &request)
    : m_request(request)
    , m_name(sourceName(request))
    , m_outcome{request.sourcePath, 0, request.isUpdate ? request.catalogID : 0, request.isUpdate}
    , m_ejectsVolume(request.ejectAfterwards)
{
}

int CatalogingRun::start(const catSettingsBlock &request)
{
    const auto run = std::make_shared<CatalogingRun>(request);
    run->begin();
    try {
        std::thread([run] { run->caCatalogThread(); }).detach();
    } catch (const std::system_error &error) {
        run->release();
        return error.code().value();
    }
    return 0;
}

bool CatalogingRun::isCataloging(const platform::FileId &folder)
{
    return std::ranges::any_of(runs(), [&](const std::shared_ptr<CatalogingRun> &run) {
        return !run->m_request.isUpdate && run->m_request.sourceFile.sameFile(folder);
    });
}

void CatalogingRun::begin()
{
    const QString title = m_name;
    const feVolumeInfoBlock &volume = m_request.volumeInfo;
    constexpr quint32 macExtended = 1; // the only file system that counts its items
    quint64 estimate =
        m_request.sourceIsVolumeRoot && volume.fileSystem == macExtended ? volume.itemCount : 0;
    if (const CatalogRef old = CatalogList::singleton().find(m_outcome.catalog)) {
        m_beingUpdated.emplace(old, CatalogUse::Update);
        m_name = old->name();
        estimate = old->block().mNumberOfItems();
    }
    m_volume.emplace(m_request.volumePath);
    CatalogingProcess(true);
    runs().push_back(shared_from_this());
    const TextID caption = m_request.isUpdate ? Text::UpdatingCatalog
        : m_request.isOfAudioCD()             ? Text::CatalogingAudioCD
                                              : Text::Cataloging;
    m_progress.emplace(ProgressLook{title, caption, estimate, Text::Cancel}, ListedProgress::Pause::Possible);
    m_progress->setIndeterminate(true);
}

// Saving blocks all other work, so it begins when the server with the database answers. Until then, people
// can go on, and cancel.
void CatalogingRun::awaitDatabase()
{
    const QByteArray folder = fileSystemPath(CatalogFolders::singleton().databasePath());
    const auto await = [folder](Progress &) {
        platform::awaitAnswerOf(folder);
        return int(Result::Ok);
    };
    if (const int error = runAbandonable(*m_progress, await))
        TavLog(formatText("canceled while waiting for the database (%i)", {error}));
}

void CatalogingRun::caCatalogThread()
{
    ::pthread_setname_np(::pthread_self(), "cataloging");
    m_awake.emplace("Cataloging");
    m_scan =
        m_request.isOfAudioCD() ? scanAudioDisc(m_request, *m_progress) : scanSource(m_request, *m_progress);
    if (m_scan.result == 0) {
        m_progress->setNumber(m_scan.catalog.data.count());
        m_progress->setItemName({});
        m_progress->setCaption(Text::SavingCatalog());
        m_awaitsDatabase = true;
        awaitDatabase();
    }
    m_scanned.set_value();
    RunLoop::onMain([run = shared_from_this()] { run->finish(); }, false);
}

void CatalogingRun::finish()
{
    if (m_hasEnded)
        return;
    m_awaitsDatabase = false;
    const bool keeps = keepsWhatWasFound();
    if (m_hasEnded) // people quit instead of answering
        return;
    if (keeps)
        m_outcome.result = save();
    if (m_hasEnded)
        return;
    m_scan = ScanResult();
    if (m_outcome.result == 0 && m_request.isUpdate) {
        m_beingUpdated.reset();
        moveLeftSidecars(m_outcome.catalog, *m_progress);
    }
    if (m_hasEnded)
        return;
    m_awake.reset();
    const bool mayEject = m_outcome.result == 0 || !m_request.isOfAudioCD();
    if (m_ejectsVolume && mayEject && m_volume->isStillThere())
        ejectVolume();
    if (m_request.isUpdate && !m_request.interactive)
        ask<UpdaterLog>()->addUpdaterLogEntry(
            withReason(updateLogEntry(m_outcome, m_name, m_startTick), m_outcome.result));
    end();
    if (m_outcome.result == 0 && m_request.isUpdate && m_request.interactive)
        askToRemove(m_outcome.catalog, m_missed); // while the IDs are still valid
    tellPeople(keeps || m_outcome.result == Result::DiskFull);
    if (m_request.quitAfterwards && catalogingProcessCount() == 0)
        RunLoop::after(0, QCoreApplication::instance(), [] { ask<ProgramEnd>()->quit(); });
}

// If several runs use the volume, the last one ejects it.
void CatalogingRun::ejectVolume()
{
    for (const std::shared_ptr<CatalogingRun> &other : runs()) {
        if (other.get() != this && other->m_request.volumePath == m_request.volumePath) {
            other->m_ejectsVolume = true;
            return;
        }
    }
    if (!ask<WaitingUpdates>()->willEject(m_request.volumePath))
        feEjectVolume(m_request.volumePath, false).ignore("it ejects in the background");
}

bool CatalogingRun::keepsWhatWasFound()
{
    if (m_request.isOfAudioCD()) { // only the previews can have been canceled
        m_outcome.result = m_scan.result;
        return m_outcome.result == 0;
    }
    const bool isCancelledLate = m_scan.result == 0 && m_progress->isCancelled();
    m_outcome.result = isCancelledLate ? Result::Cancelled : m_scan.result;
    m_sourceIsGone = m_scan.result == Result::Cancelled && !m_progress->isCancelled();
    m_isOldCatalogUnread = m_scan.isOldCatalogUnread;
    m_leftOut = m_scan.leftOut;
    m_endedAt = m_scan.endedAt;
    m_outcome.leftOut = quint64(m_leftOut.size());
    m_outcome.unreadArchives = m_scan.unreadArchives;
    m_outcome.thumbnailError = m_scan.thumbnailError;
    m_missed = m_scan.missed;
    m_elsewhere = m_scan.elsewhere;
    m_lostTexts = m_scan.lostTexts;
    const quint64 before = m_scan.previous.data.count();
    if (m_outcome.result == 0 && m_scan.catalog.data.count() == 0 && before > 0)
        m_outcome.result = mayEmptyCatalog(m_request.sourcePath, m_name, before, m_request.interactive);
    else if (m_outcome.result == 0 && m_scan.foundOnlyOthers)
        m_outcome.result = mayReplaceAllItems(m_request.sourcePath, m_name, before, m_request.interactive);
    else if (m_outcome.result == 0 && m_scan.missingOnOlderDisk)
        m_outcome.result =
            mayRemoveMissing(m_request.sourcePath, m_name, m_scan.missingOnOlderDisk, m_request.interactive);
    if (m_outcome.result != Result::Cancelled)
        return m_outcome.result == 0;
    TavLog(formatText("Cataloging canceled for '%@'", {m_name}));
    return !m_request.isUpdate && askToKeepPartialCatalog(m_name);
}

void CatalogingRun::completeCatalog(NewCatalog &catalog) const
{
    giveSerialNumber(catalog);
    if (m_volume->isStillThere()
        && !m_request.isOfAudioCD()) // people can keep a partial catalog after its volume is gone
        bindToVolume(m_request, catalog);
}

int CatalogingRun::save()
{
    ScanResult scan = std::move(m_scan); // people may quit during the save
    if (m_volume->isStillThere() && !m_request.isOfAudioCD())
        scan.volumePath = m_request.volumePath;
    if (m_request.isUpdate)
        return catalogDoAnUpdate(scan, *m_progress,
            m_request.interactive ? m_request.people : WaitingPeople::nobody(), m_request.catalogID);
    completeCatalog(scan.catalog);
    const int error = catalogAddNewCatalog(scan, *m_progress, m_request.people, &m_outcome.catalog);
    if (const CatalogRef added = CatalogList::singleton().find(m_outcome.catalog))
        m_name = added->name(); // now known for audio CDs, too
    if (!error)
        keepSerialNumberUnique(m_outcome.catalog);
    return error;
}

void CatalogingRun::release()
{
    m_hasEnded = true;
    m_beingUpdated.reset();
    m_volume.reset();
    CatalogingProcess(false);
    std::erase(runs(), shared_from_this());
    m_progress->remove();
}

void CatalogingRun::end()
{
    if (m_hasEnded)
        return;
    release();
    Notifications::center().post(Notify::CatalogingDone, m_outcome);
}

void CatalogingRun::tellPeople(bool wasSaving) const
{
    const PatientMessages messages;
    if (m_outcome.result == Result::Cancelled) {
        if (m_sourceIsGone && m_request.isUpdate && m_request.interactive)
            ioErrorNameRef(Text::ToReadVolume, Result::NoSuchVolume, m_name);
        return;
    }
    if (m_outcome.result != 0 && !isSavedLater(m_outcome)) {
        const TextID operation = m_isOldCatalogUnread ? Text::ToReadCatalog
            : wasSaving                               ? Text::ToSaveCatalog
                                                      : Text::ToReadVolume;
        if (m_request.interactive)
            ioErrorNameRef(operation, m_outcome.result, m_endedAt.isNull() ? m_name : m_endedAt);
        return;
    }
    if (m_outcome.result == 0)
        tellCatalogIsDone(m_request.isUpdate, m_name);
    if (m_outcome.thumbnailError)
        tellOfMissingThumbnails();
    tellWhatIsMissing();
}

void CatalogingRun::tellWhatIsMissing() const
{
    QStringList lines;
    const TextID entries = m_request.isUpdate ? Text::EntriesNotUpdated : Text::EntriesLeftOut;
    if (m_outcome.leftOut)
        lines << entries(m_name, PMRStringMakeGroupedNumberString(m_outcome.leftOut));
    if (m_outcome.unreadArchives)
        lines << Text::ArchivesUnread(m_name, PMRStringMakeGroupedNumberString(m_outcome.unreadArchives));
    if (!m_lostTexts.isEmpty() && !m_request.interactive)
        lines << lostTextsForLog(m_lostTexts);
    for (const QString &line : lines) {
        TavForceLog(line);
        if (m_request.isUpdate && !m_request.interactive)
            ask<UpdaterLog>()->addUpdaterLogEntry(line);
    }
    if (!m_request.interactive)
        return;
    tellLostTexts(m_lostTexts);
    if (!m_elsewhere.isEmpty())
        displayMessageAndInformation(
            Text::FoldersElsewhere(m_name, PMRStringMakeGroupedNumberString(quint64(m_elsewhere.size()))),
            Text::FoldersElsewhereStay(firstNames(m_elsewhere)));
    if (lines.isEmpty())
        return;
    const QString log = tavLogFilePath();
    const TextID advice = m_request.isUpdate ? Text::KnownEntriesStay : Text::LogNamesLeftOutEntries;
    displayMessageAndInformation(lines.join('\n'),
        m_outcome.leftOut ? advice(firstNames(m_leftOut), log) : Text::LogNamesUnreadArchives(log));
}

void CatalogingRun::tellOfMissingThumbnails() const
{
    const QString message = Text::ThumbnailsMissing(m_name);
    const QString details = resultText(m_outcome.thumbnailError) + ' ' + Text::UpdateMakesThumbnails();
    TavForceLog(message + ' ' + details);
    if (m_request.interactive)
        displayMessageAndInformation(message, details);
    else
        platform::notify(message, details);
}

void CatalogingRun::listFinished()
{
    const auto all = runs();
    for (const auto &run : all) {
        if (!run->m_awaitsDatabase || run->m_request.isUpdate)
            continue;
        run->m_progress->cancel();
        run->m_isScanned.wait();
        run->completeCatalog(run->m_scan.catalog);
        passOnLater(run->m_scan.catalog.fields, run->m_scan.catalogSets);
        run->m_outcome.result = lsAddNewCatalog(std::move(run->m_scan.catalog), &run->m_outcome.catalog, {});
        run->end();
    }
}

void CatalogingRun::abandonAll()
{
    listFinished();
    // A thread that waits for a dead disk must not keep the program from quitting.
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    const auto all = runs();
    for (const auto &run : all)
        run->m_progress->cancel();
    for (const auto &run : all) {
        if (run->m_isScanned.wait_until(deadline) == std::future_status::ready)
            run->m_scan = ScanResult();
        run->m_outcome.result = Result::Cancelled;
        run->end();
    }
}

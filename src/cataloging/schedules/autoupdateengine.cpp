#include "cataloging/schedules/autoupdateengine.h"

#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/token.h"
#include "cataloging/cataloging.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/volumes/knownservers.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/reconnecting.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/values/dates.h"
#include "platform/desktop/passwords.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"
#include "platform/volumes/volumes.h"

#include <QThread>
#include <cerrno>
#include <thread>

static KVAutoUpdateCatalogEngine *theEngine = nullptr;

KVAutoUpdateCatalogEngine *KVAutoUpdateCatalogEngine::instance()
{
    return theEngine;
}

struct KVAutoUpdateCatalogEngine::Waiting : WaitingUpdates {
    explicit Waiting(KVAutoUpdateCatalogEngine &engine)
        : engine(engine)
    {
    }
    bool willEject(const QString &volume) override
    {
        const bool isAwaited = engine.isAwaited(volume);
        if (isAwaited)
            engine.m_toEject.insert(volume);
        return isAwaited;
    }

    KVAutoUpdateCatalogEngine &engine;
};

KVAutoUpdateCatalogEngine::KVAutoUpdateCatalogEngine()
    : m_waiting(std::make_unique<Installed<Waiting>>(*this))
{
    theEngine = this;
    Notifications &center = Notifications::center();
    center.observe(Notify::DatabaseWillLoad, this, [this] { startScanningDB(); });
    center.observe(Notify::DatabaseLoaded, this, [this] { doneScanningDB(); });
    center.observe(Notify::ItemDeleted, this, [this](const pmrToken &item) {
        if (item.theClass == ItemClass::Catalog)
            m_list.removeAllSchedulesOfDeletedCatalog(item.catID);
    });
    center.observe(Notify::ItemAdded, this, [this](const pmrToken &item) {
        if (item.theClass == ItemClass::Catalog)
            m_list.takeBackSchedulesOfCatalog(item.catID);
    });
    platform::watchVolumes(this, [this](const QStringList &mounted, const QStringList &) {
        for (const QString &path : mounted)
            RunLoop::after(0, this, [=, this] { volumeWasMounted(path); });
    });
    constexpr double minute = 60;
    RunLoop::every(minute, this, [this] { timerAction(); });
}

KVAutoUpdateCatalogEngine::~KVAutoUpdateCatalogEngine()
{
    theEngine = nullptr;
}

void KVAutoUpdateCatalogEngine::startScanningDB()
{
    m_delayed.clear();
    ejectWhatNobodyAwaits();
    m_list.forgetDatabase();
    Notifications::center().post(Notify::SchedulesChanged);
}

// Older versions didn't remember servers, but have connected to those in people's schedules. Without this,
// such shares would no longer be updated, and nobody would notice.
static void rememberServersOnce(const QList<ScheduleRef> &schedules)
{
    static const Pref<bool> areRemembered{"serversOfSchedulesAreRemembered"};
    if (areRemembered.get())
        return;
    for (const ScheduleRef &schedule : schedules)
        rememberServer(mountAddressOfCatalog(catalogOf(*schedule)));
    areRemembered.set(true);
}

void KVAutoUpdateCatalogEngine::doneScanningDB()
{
    m_list.loadSchedules();
    rememberServersOnce(m_list.schedules());
    if (!std::exchange(m_launchSchedulesWereRun, true)) {
        RunLoop::after(0, this, [this] {
            updateWhere(&KVUpdateSchedule::updateWhenTavrolindIsLaunched, [](quint32) { return true; });
        });
    }
}

void KVAutoUpdateCatalogEngine::updateWhere(
    bool KVUpdateSchedule::*reason, const std::function<bool(quint32 catalog)> &isMeant)
{
    for (const ScheduleRef &schedule : m_list.schedules()) {
        if ((*schedule).*reason && schedule->canUpdateToday(QDate::currentDate())
            && isMeant(catalogOf(*schedule)))
            updateCatalog(schedule, false);
    }
}

void KVAutoUpdateCatalogEngine::volumeWasMounted(const QString &path)
{
    if (wasJustMountedForACatalog(path))
        return;
    updateWhere(&KVUpdateSchedule::updateWhenVolumeIsMounted,
        [&](quint32 catalog) { return soCheckForVolume(catalog) == path; });
}

void KVAutoUpdateCatalogEngine::timerAction()
{
    if (!m_list.isLoaded())
        return; // updates that are due now will still be due when the database is loaded
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime lastCheck = std::exchange(m_lastCheck, laterCheck(m_lastCheck, now));
    for (const ScheduleRef &schedule : m_list.schedules()) {
        if (schedule->isDue(lastCheck, now))
            updateCatalog(schedule, false);
    }
}

bool KVAutoUpdateCatalogEngine::isBusy() const
{
    return m_mounting > 0 || catalogingProcessCount() > 0;
}

// A disk that sleeps needs some time to wake up. Null if nothing hangs.
static QString hangingFolderFor(quint32 catalog)
{
    const QString database = CatalogFolders::singleton().databasePath();
    return platform::mayAskFor(fileSystemPath(database)) ? hangingVolumeOf(catalog) : database;
}

void KVAutoUpdateCatalogEngine::updateCatalog(const ScheduleRef &schedule, bool forceUpdate)
{
    if (!forceUpdate && !Prefs::autoUpdaterRunParallel.get() && isBusy()) {
        if (m_delayed.isEmpty())
            RunLoop::after(1, this, [this] { updateDelayed(); });
        if (!m_delayed.contains(schedule))
            m_delayed << schedule;
        return;
    }
    const quint32 catalog = catalogOf(*schedule);
    if (const QString hanging = hangingFolderFor(catalog); !hanging.isNull()) {
        constexpr double moment = 0.2; // others get the answers they wait for, too
        const auto look = [folder = fileSystemPath(hanging)] {
            platform::awaitAnswerOf(folder);
            return true;
        };
        return lookPatiently(this, look, [=, this](bool) {
            RunLoop::after(moment, this, [=, this] {
                if (m_list.contains(schedule))
                    updateCatalog(schedule, forceUpdate);
            });
        });
    }
    if (mountAddressOfCatalog(catalog).isNull() || soIsVolumeForCatalogOnline(catalog))
        startUpdate(schedule);
    else
        mountCatalogFromSchedule(schedule, false, [=, this](int) { startUpdate(schedule); });
}

void KVAutoUpdateCatalogEngine::updateDelayed()
{
    QList<ScheduleRef> waiting = std::exchange(m_delayed, {});
    waiting.removeIf([this](const ScheduleRef &schedule) { return !m_list.contains(schedule); });
    for (const ScheduleRef &schedule : waiting)
        updateCatalog(schedule, false); // all except the first will wait again
    ejectWhatNobodyAwaits();
}

bool KVAutoUpdateCatalogEngine::isAwaited(const QString &volume) const
{
    return std::ranges::any_of(m_delayed, [&](const ScheduleRef &schedule) {
        return cachedVolumeOfCatalog(catalogOf(*schedule)).path == volume;
    });
}

void KVAutoUpdateCatalogEngine::ejectWhatNobodyAwaits()
{
    for (const QString &volume : std::exchange(m_toEject, {})) {
        if (isAwaited(volume))
            m_toEject.insert(volume);
        else
            feEjectVolume(volume, false).ignore("it ejects in the background");
    }
}

void KVAutoUpdateCatalogEngine::startUpdate(const ScheduleRef &schedule)
{
    if (!m_list.contains(schedule))
        return; // people have deleted it or opened another database while the volume was being mounted
    const quint32 catalog = catalogOf(*schedule);
    const QString name = dbGetCatalogString(catalog, CatalogString::Name);
    // Copies of a catalog have the same UUID. People may keep a copy as a record of an earlier state, so it
    // must not be updated.
    if (!isCertainlyOriginal(catalog))
        return addLogEntry(formatText(
            "AutoUpdate did not start for '%@', because the database has a copy of this catalog", {name}));
    const QString volume = cachedVolumeOfCatalog(catalog).path;
    const int result = caDoUpdate(catalog, true, schedule->ejectAfterwards || m_toEject.contains(volume));
    if (result == Result::Ok)
        m_toEject.remove(volume); // the update ejects it
    if (const QString path = cachedVolumeOfCatalog(catalog).path; // caDoUpdate() has looked for it again
        result == Result::UpdateNotMounted && !path.isNull())
        return addLogEntry(formatText("AutoUpdate did not start for '%@', because %@ may be a copy of its "
                                      "volume or another one. Please update the catalog yourself",
            {name, path}));
    static const QHash<int, const char *> outcomes = {
        {Result::Ok, "AutoUpdate started for '%@'"},
        {Result::UpdateLocked,
            "AutoUpdate did not start for '%@', because the catalog cannot be modified (file locked, write "
            "protected, or version too new)"},
        {Result::UpdateRunning,
            "AutoUpdate did not start for '%@', because an update for this is already running"},
        {Result::UpdateNotMounted, "AutoUpdate did not start for '%@', because the volume is not available"},
        {Result::UpdateFolderMissing,
            "AutoUpdate did not start for '%@', because the cataloged folder was not found. Please use "
            "'Reconnect Catalog...' to fix this"},
    };
    const auto known = outcomes.constFind(result);
    addLogEntry(known != outcomes.constEnd()
            ? formatText(*known, {name})
            : withReason(formatText("AutoUpdate did not start for '%@', because of error %i", {name, result}),
                result));
}

// Call this on a thread that can wait. People may have given the password to the desktop instead of us.
static int mountShareOfSchedule(quint32 catalog, const QString &address, const QString &user, bool mayAsk)
{
    bool isLocked = false;
    const QString password = user.isEmpty()
        ? QString()
        : platform::securityLoadPasswordFromKeychain(address, user, mayAsk ? nullptr : &isLocked);
    if (password.isEmpty()) {
        const bool mayMount = !isLocked && !Prefs::ignoreAutoMount.get();
        const bool isStranger = mayMount && !mayConnectForACatalog(catalog, address, mayAsk);
        const char *reason = isLocked
            ? "The volume of '%@' was not mounted, because the desktop's keyring, which has its password, is "
              "locked"
            : isStranger
            ? "The volume of '%@' was not mounted, because this computer has never connected to its server"
            : "password or user name empty for mounting volume to AutoUpdate %@";
        RunLoop::onMain(
            [line = formatText(reason, {dbGetCatalogString(catalog, CatalogString::Name)})] {
                KVAutoUpdateCatalogEngine::addLogEntry(line);
            },
            false);
        if (isLocked)
            return EACCES;
        if (isStranger)
            return ECANCELED;
        if (!mayMount)
            return Result::Missing;
    }
    const int error = mountShareForACatalog(address, password.isEmpty() ? QString() : user, password);
    // After mounting a share, the desktop takes a moment to show its folder.
    for (int attempt = 0; !error && attempt < 20 && findVolumeOfCatalog(catalog).path.isNull(); ++attempt)
        QThread::msleep(100);
    return error;
}

void KVAutoUpdateCatalogEngine::mountCatalogFromSchedule(
    const ScheduleRef &schedule, bool mayAsk, std::function<void(int error)> done)
{
    const quint32 catalog = catalogOf(*schedule);
    const QString address = mountAddressOfCatalog(catalog);
    if (address.isNull())
        return done(Result::Failed);
    ++m_mounting;
    const auto mounted = [=, engine = QPointer(this)](int error) {
        if (!engine)
            return;
        --engine->m_mounting;
        if (error)
            addLogEntry(
                withReason(formatText("NetFSMountURLSync for %@ failed with error %i", {address, error}),
                    fileResult(error)));
        done(error);
    };
    std::thread([=, user = schedule->autoMountUserName] {
        const int error = mountShareOfSchedule(catalog, address, user, mayAsk);
        RunLoop::onMain([=] { mounted(error); }, false);
    }).detach();
}

QString KVAutoUpdateCatalogEngine::updateLogPath()
{
    const QString folder = tavLogAppSupportFolderPath();
    return folder.isNull() ? folder : folder + "/AutoUpdaterLog.txt";
}

void KVAutoUpdateCatalogEngine::addLogEntry(const QString &text)
{
    const QString time = PMRStringMakeLongCFDateTimeString(QDateTime::currentDateTime());
    QFile file(updateLogPath());
    if (!file.open(QFile::Append) || file.write(formatText("%@ - %@\n", {time, text}).toUtf8()) < 0)
        TavLog(text);
    file.close();
    Notifications::center().post(Notify::UpdaterLogChanged);
}

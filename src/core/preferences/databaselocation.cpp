#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/programend.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/folderchooser.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/preferences/coreprefs.h"
#include "core/preferences/opendatabase.h"
#include "core/preferences/preferences.h"
#include "core/preferences/preferences.texts.h"
#include "core/text/common.texts.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"
#include "platform/files/patientquestions.h"
#include "platform/files/unfinished.h"
#include "platform/system/childprocess.h"

#include <QDir>
#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <utility>

// Finds the folder with the catalogs, and asks people what to do if it is missing.

static constexpr int exitStatusWithoutFolder = -3;

enum class Answer { None, UseDefault, Locate, Quit };

// The folder that people use until they quit because theirs is missing. The setting still has the path of the
// missing one.
static std::mutex standInMutex;
static QString standIn;

static QString exchangeStandIn(const QString &path)
{
    std::lock_guard lock(standInMutex);
    return std::exchange(standIn, path);
}

// The missing folder that people were already asked about, so that they are asked only once. Null after a
// folder was found.
static std::mutex askedMutex;
static QString askedAbout;

static bool mayAskAbout(const QString &missing)
{
    std::lock_guard lock(askedMutex);
    return std::exchange(askedAbout, missing) != missing;
}

static void forgetQuestion()
{
    std::lock_guard lock(askedMutex);
    askedAbout.clear();
}

// At start, on the main thread, a server that doesn't answer counts as missing. Later, the folder is in use,
// and the server is expected to answer again.
static bool isThere(const QString &folder)
{
    static bool isStarting = true;
    if (RunLoop::isMainThread() && std::exchange(isStarting, false)
        && !awaitServer(folder, patienceForSleepingDisk))
        return false;
    return feMayLeadToFolder(folder);
}

static void announceFolder()
{
    RunLoop::onMain([] { Notifications::center().post(Notify::DatabaseFolderChanged); }, false);
}

// While people are asked about a missing folder, the default one must not be created: the next start would
// find it and show an empty library without a word.
static QString defaultFolder()
{
    const QString dataFolder = tavLogAppSupportFolderPath();
    return dataFolder.isNull() ? QString() : dataFolder + "/Tavrolind Database";
}

QString VXPrefsManager::prefDefaultDatabaseFolderPath() const
{
    const QString path = defaultFolder();
    if (!path.isNull() && !feMayLeadToFolder(path)) // it can be a link to a server that hangs
        feMakeFolder(path).logFailure("making the default database folder");
    return path;
}

QString VXPrefsManager::databaseFolderInUse() const
{
    std::lock_guard lock(standInMutex);
    return standIn.isEmpty() ? Prefs::databaseFolder.get() : standIn;
}

void VXPrefsManager::useDefaultFolderForNow()
{
    const QString path = prefDefaultDatabaseFolderPath();
    const QString before = exchangeStandIn(path);
    if (ask<OpenDatabase>()->changePath(path))
        announceFolder();
    else
        exchangeStandIn(before);
}

void VXPrefsManager::prefSetDatabaseFolderPath(const QString &path)
{
    if (path.isEmpty())
        return;
    const QString before = Prefs::databaseFolder.get(), standInBefore = exchangeStandIn({});
    Prefs::databaseFolder.set(path);
    if (!ask<OpenDatabase>()->changePath(path)) {
        Prefs::databaseFolder.set(before);
        exchangeStandIn(standInBefore);
        return;
    }
    savePrefs();
    announceFolder();
}

// Used when the program starts. The caller is about to open the database, so this doesn't open it.
QString VXPrefsManager::beginWithDefaultFolder()
{
    TavLog("using default database folder");
    const QString path = prefDefaultDatabaseFolderPath();
    Prefs::databaseFolder.set(path);
    savePrefs();
    announceFolder();
    return path;
}

// Whether the missing folder was the default one of a home folder that has another name here: people copied
// their home folder to another computer, or changed their user name.
static bool hasMovedWithHome(const QString &missing, const QString &defaultFolder)
{
    const QFileInfo home(QDir::homePath());
    if (!defaultFolder.startsWith(home.filePath() + '/'))
        return false;
    const QString placeInHome = defaultFolder.mid(home.filePath().length());
    const QFileInfo formerHome(missing.chopped(qMin(placeInHome.length(), missing.length())));
    return missing.endsWith(placeInHome) && formerHome.path() == home.path() && !formerHome.exists()
        && !QDir(defaultFolder).isEmpty();
}

QString VXPrefsManager::prefGetDatabaseFolderPath()
{
    const QString path = databaseFolderInUse();
    if (path.isEmpty())
        return beginWithDefaultFolder();
    if (isThere(path)) {
        forgetQuestion();
        return path;
    }
    if (hasMovedWithHome(path, defaultFolder()))
        return beginWithDefaultFolder();
    if (!mayAskAbout(path))
        return path;
    if (RunLoop::isMainThread())
        return askForDatabaseFolder(path);
    RunLoop::onMain([=, this] { askForDatabaseFolder(path); }, false);
    return path;
}

[[noreturn]] static void quitWithoutFolder()
{
    VXPrefsManager::singleton().savePrefs();
    platform::ChildProcess::endAll();
    platform::UnfinishedFile::removeAll();
    std::_Exit(exitStatusWithoutFolder);
}

bool isCatalogFileName(const QString &path)
{
    const char *const suffixes[] = {".ulvanor", ".tavrolind", ".tavrolind7", ".ulvanor7"};
    return std::ranges::any_of(
        suffixes, [&](const char *suffix) { return path.endsWith(suffix, Qt::CaseInsensitive); });
}

static bool hasSharedInformation(const QString &folder)
{
    return feLeadsToFolder(folder + '/' + databaseInformationFolder);
}

// Databases of older versions may have only catalogs.
static bool mayBeDatabase(const QString &folder)
{
    return !platform::mayAskFor(fileSystemPath(folder)) || hasSharedInformation(folder)
        || std::ranges::any_of(QDir(folder).entryList(QDir::Files), isCatalogFileName);
}

// Empty if the folder is a database itself, or if there isn't exactly one in it.
static QString databaseInside(const QString &folder)
{
    if (mayBeDatabase(folder))
        return {};
    const QDir parent(folder);
    QStringList found;
    for (const QString &name : parent.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        if (hasSharedInformation(parent.filePath(name)))
            found << parent.filePath(name);
    }
    return found.size() == 1 ? found.first() : QString();
}

// If people choose the folder above their database by mistake, its catalogs would be found there, but not its
// albums.
QString VXPrefsManager::chooseDatabaseFolder(const QString &start) const
{
    const QString chosen =
        ask<FolderChooser>()->chooseFolder(Text::ChooseDatabaseFolder(), Text::Choose(), start);
    const QString inside = chosen.isEmpty() ? QString() : databaseInside(chosen);
    // If that one is in use already, they mean the folder above.
    return inside.isEmpty() || inside == databaseFolderInUse() ? chosen : inside;
}

static bool isBack(const QString &folder)
{
    return platform::isAnswering(fileSystemPath(folder), std::chrono::seconds(1)) && feLeadsToFolder(folder);
}

// The default folder may be a link to the disk that's away, too.
static bool canUseDefaultFolder()
{
    platform::FileId file;
    const QString folder = defaultFolder();
    return !folder.isNull()
        && (feLeadsToFolder(folder) || platform::fileId(fileSystemPath(folder), &file) == ENOENT);
}

static Answer askWhatToDoWithout(const QString &missing, bool hasDefault)
{
    Alert alert{Text::DatabaseFolderNotFound(missing), Text::DatabaseFolderAdvice(),
        {Text::UseDefaultFolder(), Text::LocateFolder(), Text::Quit()}};
    if (!hasDefault) {
        alert.information = Text::AdviceWithoutDefaultFolder();
        alert.buttons.removeFirst();
    } else if (missing == defaultFolder()) {
        alert.information = Text::AdviceWithoutAnyFolder();
        alert.buttons.first() = Text::BeginWithEmptyFolder();
    }
    alert.isSettled = [=] { return isBack(missing); };
    const int button = runAlert(alert);
    const int first = int(hasDefault ? Answer::UseDefault : Answer::Locate);
    return button == AlertAnswer::NobodyThere ? Answer::None
                                              : Answer(button - AlertAnswer::FirstButton + first);
}

// If not, tells people why. Without the default folder, they can only begin again in an empty one.
static bool canLocateDatabaseAt(const QString &folder, bool hasDefault)
{
    if (mayBeDatabase(folder))
        return true;
    std::vector<platform::FolderItem> items;
    if (const int error = platform::listFolder(fileSystemPath(folder), &items)) {
        ioErrorNameRef(Text::ToReadFolder, fileResult(error), folder);
        return false;
    }
    if (!hasDefault && QDir(folder).isEmpty())
        return true;
    displayMessageAndInformation(Text::NoCatalogsInFolder(folder), Text::ChooseFolderWithCatalogs());
    return false;
}

QString VXPrefsManager::askForDatabaseFolder(const QString &missing)
{
    const bool hasDefault = canUseDefaultFolder();
    const Answer answer = askWhatToDoWithout(missing, hasDefault);
    if (answer == Answer::Quit) {
        if (!ask<OpenDatabase>()->isOpen())
            quitWithoutFolder();
        ask<ProgramEnd>()->quit();
        return missing; // people have decided to stay
    }
    const QString located = answer == Answer::Locate ? chooseDatabaseFolder({}) : QString();
    if (!located.isEmpty() && !canLocateDatabaseAt(located, hasDefault))
        return askForDatabaseFolder(missing);
    if (!located.isEmpty()) {
        prefSetDatabaseFolderPath(located);
    } else if (answer != Answer::None) {
        // The server may have been connected again while the question was open.
        if (isBack(missing)) {
            forgetQuestion();
            return missing;
        }
        // People who press Cancel in the folder dialog haven't decided to begin with an empty folder.
        if (!hasDefault || (answer == Answer::Locate && missing == defaultFolder()))
            return askForDatabaseFolder(missing);
        TavLog("User has decided to use the default database folder");
        TavLog("using default database folder");
        useDefaultFolderForNow();
    }
    if (feLeadsToFolder(databaseFolderInUse()))
        forgetQuestion();
    return databaseFolderInUse();
}

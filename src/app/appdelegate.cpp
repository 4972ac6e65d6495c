/*
 * Starts the program, connects its parts and ends it. In start(), only the process that wins the
 * claim to be the single instance goes on to build engines, windows, menus and bus, and then opens
 * the database. There are two ways to the end: quitting and logging out go through
 * peopleLetItEnd(), which may ask questions, while a termination from outside goes straight to
 * terminateWithoutAsking(). That one saves in a fixed order and leaves the process without
 * returning, so no destructor here runs.
 */
#include "app/appdelegate.h"

#include "app/app.texts.h"
#include "app/busobject.h"
#include "app/globalmenubar.h"
#include "app/hooks.h"
#include "app/mainmenu.h"
#include "app/scripting.h"
#include "app/settings/appprefs.h"
#include "app/settings/preferenceswindow.h"
#include "app/shell/agreement.h"
#include "app/shell/helpcommands.h"
#include "app/shell/samplecatalog.h"
#include "app/shell/whatsnew.h"
#include "app/shell/windowicon.h"
#include "app/tools.h"
#include "browser/contentwindowsmanager.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/changes/itemchange.h"
#include "catalog/database/database.h"
#include "catalog/versions/lostedits.h"
#include "cataloging/cataloging.h"
#include "cataloging/windows/catalogingwindows.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/customalert.h"
#include "controls/dialogs/progresswindow.h"
#include "controls/dialogs/toolwindow.h"
#include "controls/dialogs/unsavedtext.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/multiprogress.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/preferences/preferences.h"
#include "core/preferences/textsetup.h"
#include "core/text/common.texts.h"
#include "export/gallery/gallerytemplate.h"
#include "importers/importmanager.h"
#include "importers/windows/importwindow.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/finderinfocontroller.h"
#include "inspector/inspector.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "mediatools/windows/imagecapture.h"
#include "online/server/catalogserver.h"
#include "online/services/moviedatabasekey.h"
#include "online/windows/server/catalogserverwindow.h"
#include "platform/files/hangingservers.h"
#include "platform/files/unfinished.h"
#include "platform/system/bus.h"
#include "platform/system/childprocess.h"
#include "platform/system/termination.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QSessionManager>
#include <QTextEdit>
#include <QWindow>
#include <thread>

// Defined here because the header only declares the classes its unique_ptr members hold, and
// deleting them needs the full types.
AppDelegate::AppDelegate() = default;
AppDelegate::~AppDelegate() = default;

// Shows the message on the screen, too, since people who start the program from a menu don't see the log.
static void tellOfOtherSession(bool unattended)
{
    TavLog(Text::RunningInAnotherSession());
    if (unattended)
        return;
    // start() gives up before its own setup in this case, so alerts in windows are installed just
    // for this message.
    const Installed<AlertsInWindows> alerts;
    displayMessage(Text::RunningInAnotherSession());
}

std::optional<int> AppDelegate::start(const Options &options)
{
    platform::ignoreSIGPIPE();
    platform::neverWait();
    const SingleInstance::Claim claim = m_instance.claim(options.addresses);
    if (claim == SingleInstance::Claim::Refused)
        tellOfOtherSession(options.unattended);
    // If another process took over the addresses, this one has done its job and reports success.
    // Every other outcome but Ours is a failure.
    if (claim != SingleInstance::Claim::Ours)
        return claim == SingleInstance::Claim::HandedOver ? EXIT_SUCCESS : EXIT_FAILURE;

    // Comes after the claim, so that a process that gives up never touches the record of the one
    // that runs.
    platform::UnfinishedFile::keepRecord(fileSystemPath(tavLogAppSupportFolderPath() + "/Unfinished Files"));

    VXPrefsManager &preferences = VXPrefsManager::singleton();
    preferences.setupDefaults();
    prepareEngines();
    setUpWindowIcon();
    showProgressInWindows();
    if (!options.unattended)
        m_dialogHooks = std::make_unique<DialogHooks>();

    // The order matters: OutsideRequests takes a reference to the window, and makeMenu() needs
    // m_tools.
    m_tools = std::make_unique<Tools>();
    m_window = std::make_unique<VXMainWindowController>();
    m_outside = std::make_unique<OutsideRequests>(*m_window, m_queue);
    offerCommands();
    m_menu = makeMenu();
    m_menu->lendShortcuts();
    m_window->setMenuBar(m_menu);
    m_window->contentWindows().makeMenuBar = [this] { return makeMenu(); };
    followItemWindows();
    openBus(options.unattended);
    platform::watchTermination(this, [this] { terminateWithoutAsking(); });
    // The connection must be direct, because the session manager is only there during the signal
    // and a logout can't be cancelled afterwards.
    connect(
        qApp, &QGuiApplication::commitDataRequest, this, &AppDelegate::askBeforeLogout, Qt::DirectConnection);
    // Before the window is shown, so that it first appears in its enlarged size.
    firstContact();
    m_window->showWindow();

    // These observers exist before the database opens, so that nothing posted while it loads is
    // missed. Each message waits for the event loop with its own copy of the texts, so the code
    // that posts isn't held up by an open alert.
    Notifications::center().observe(Notify::TextsLost, this,
        [this](const QString &texts) { RunLoop::after(0, this, [texts] { tellLostTexts(texts); }); });
    Notifications::center().observe(Notify::UnseenTextsReplaced, this,
        [this](const QString &texts) { RunLoop::after(0, this, [texts] { tellReplacedTexts(texts); }); });
    Notifications::center().observe(
        Notify::TextsReplacedInMerge, this, [this](const QList<ReplacedText> &texts) {
            RunLoop::after(0, this, [texts] { tellTextsReplacedInMerge(texts); });
        });
    const QString databaseFolder = preferences.prefGetDatabaseFolderPath();
    // The sample has to be in the folder before the database reads it.
    installSampleCatalog(databaseFolder);
    m_database->initWithPath(databaseFolder, true).logFailure("opening the database");
    m_tools->windows().reOpen();
    createTemplateFolder();
    // terminate() returns only if people decide to stay, and then the agreement is shown again.
    // There is no way on without accepting it.
    while (!options.unattended && !QSRLicenseAgreementController::showLicenseAgreementWindow(m_window.get()))
        terminate();
    Notifications::center().post(Notify::Launched);
    m_catalogServer = std::make_unique<VXCatalogServerEngine>();
    if (!options.unattended) {
        VXWhatsNewWindowController::appDidLaunch();
        runGlobalMenuBar();
        MovieDatabaseKey::singleton().moveFromSettings();
    }
    // Left until the database is open and the agreement accepted.
    for (const QString &address : options.addresses)
        m_outside->open(address);
    // Deleting files may take long, so the start doesn't wait for it. Nothing joins this thread,
    // as the process ends without unwinding.
    std::thread(feDeleteAllTavrolindTempFiles).detach();
    return {};
}

// Only creates the database; start() opens it once the windows exist. The hooks get this object
// while m_window is still null, so they must not ask for the main window while being constructed.
void AppDelegate::prepareEngines()
{
    feInitialize();
    pmrStringInitString();
    m_database = std::make_unique<VXCoreDatabase>();
    m_engineHooks = std::make_unique<EngineHooks>(*this);
    initFoundItemsEngine();
    initFindEngine();
}

// Wait a moment so that the main window opens first.
void AppDelegate::runGlobalMenuBar()
{
    constexpr double secondsAfterLaunch = 1.5;
    const auto update = [] { TRGlobalMenuBar::setAutoLaunchGlobalMenuBar(Prefs::showGlobalMenuBar.get()); };
    RunLoop::after(secondsAfterLaunch, this, update);
    Prefs::showGlobalMenuBar.observe(this, update);
}

// Without a session bus, m_bus stays null and the program runs on without scripting. Code that
// uses m_bus has to check it.
void AppDelegate::openBus(bool unattended)
{
    const auto bus = platform::sessionBus();
    if (!bus)
        return;
    m_bus = std::make_unique<BusObject>(*bus);
    offerScripting(*m_bus, *this);
    if (unattended)
        offerUnattendedUse(*m_bus, *this);
}

static void catalog(const NewCatalogChoice &choice)
{
    for (const QString &path : choice.paths)
        VXImportManager::singleton().addPathForCataloging(path, choice.targetFolder);
}

// Only an active tool window can say no. Without an active window, or with one of another kind,
// undo and redo stay available.
static bool mayChangeItems()
{
    const auto *window = dynamic_cast<const ToolWindow *>(QApplication::activeWindow());
    return !window || window->changesItems();
}

void AppDelegate::offerCommands()
{
    // The lambdas may capture this by reference although they outlive the method, because it
    // refers to the singleton and not to a local object.
    UndoManager &history = UndoManager::singleton();
    Commands::offer(
        this, "undo", [&](int) { history.undo(); },
        [](int) { return mayChangeItems() ? Commands::stateOfUndo() : CommandState{false}; });
    Commands::offer(
        this, "redo", [&](int) { history.redo(); },
        [](int) { return mayChangeItems() ? Commands::stateOfRedo() : CommandState{false}; });
    Commands::offer(
        this, "newCatalogFromDiskAction", [this] { catalog(chooseDisksToCatalog(m_window.get())); });
    Commands::offer(
        this, "newCatalogFromFolderAction", [this] { catalog(chooseFoldersToCatalog(m_window.get())); });
    Commands::offer(this, "doImportCatalogs", [this] { runImportGUI(m_window.get()); });
    Commands::offer(this, "openTavMoreFinderInfo",
        [] { KVFinderInfoController::sharedController().showFinderInspectorForFile({}); });
    Commands::offer(this, "openCatalogServerGUI",
        [this] { VXCatalogServerGUIController::displayGUIForWindow(m_window.get()); });
    Commands::offer(this, "showMainWindow", [this] { m_window->showWindow(); });
    // The second function reports false when no window is active, the case in which the first
    // would use a null pointer.
    Commands::offer(
        this, "performClose", [] { QApplication::activeWindow()->close(); },
        [] { return QApplication::activeWindow() != nullptr; });
    Commands::offer(this, "terminate", [this] { terminate(); });
    offerIngestCommands(this);
    offerFindSimilarPhotos(this);
    offerHelpCommands(this);
    VXPreferencesWindowContoller::offerPaneCommands(this);
}

// Sets the size of the main window once. The mark is set last, so if the program ends before that,
// the next start does it again.
void AppDelegate::firstContact()
{
    static const Pref<bool> isDone{"fcWinSetDone"};
    if (isDone.get())
        return;
    m_window->enlargeWindowForScreen();
    m_window->saveState(); // for the next start, even if this one ends in a power failure
    isDone.set(true);
}

MainMenu *AppDelegate::makeMenu() const
{
    auto *menu = new MainMenu;
    m_tools->windows().addTo(menu->windowMenu());
    return menu;
}

// Remembers the last active window that shows items. If the focus goes to a tool window or another
// program, the old value stays, so that commands there still have items to work on.
void AppDelegate::followItemWindows()
{
    const auto noteActiveWindow = [this] {
        auto *window = dynamic_cast<ItemWindowController *>(QApplication::activeWindow());
        if (!window || window == m_frontWindow)
            return;
        m_frontWindow = window;
        Notifications::center().post(Notify::SelectionChanged);
    };
    // Queued, so that the check runs after the change of focus is complete and activeWindow() has
    // settled.
    connect(qApp, &QApplication::focusChanged, this, noteActiveWindow, Qt::QueuedConnection);
}

// m_frontWindow becomes null by itself when its window is destroyed. In that case, or when the
// window is hidden, the main window takes its place.
ItemWindowController *AppDelegate::frontmostWindow() const
{
    const bool hasFrontWindow = m_frontWindow && m_frontWindow->isVisible();
    return hasFrontWindow ? m_frontWindow.get() : m_window.get();
}

ItemList AppDelegate::frontmostSelection() const
{
    const ItemWindowController *window = frontmostWindow();
    // The main window can be hidden too, and then nothing counts as selected.
    return window->isVisible() ? window->activeSelection() : ItemList();
}

static bool peopleWantWorkToGoOn()
{
    // Nothing is lost if a search ends early.
    const bool isBehindPanel = VXModalProgress::sharedProgress().isVisible() && !findIsRunning();
    if (multiProgressGetProcessCount() == 0 && !isBehindPanel)
        return false;
    // Only Quit, or nobody being there to answer, lets the program end. Any other answer keeps it
    // running.
    const int answer = TavRunAlertPanel(Text::QuitWhileTasksRunQuestion(), {}, Text::Cancel(), Text::Quit());
    return answer != AlertAnswer::SecondButton && answer != AlertAnswer::NobodyThere;
}

// Once the program is ending, nobody can be told any more that a text couldn't be saved. People can still
// decide to go on, and then type where they were.
static void saveWhatIsBeingTyped()
{
    // Losing the focus can delete an editor, so both widgets are held by pointers that become null
    // then. The plain `text` may only be used after `field` proves that the editor still exists.
    const QPointer<QWidget> field = QApplication::focusWidget();
    if (!field)
        return;
    auto *text = qobject_cast<QTextEdit *>(field);
    const QTextCursor caret = text ? text->textCursor() : QTextCursor();
    const QPointer<QWidget> around = field->parentWidget();
    field->clearFocus();
    // If something else has taken the focus by now, it keeps it.
    if (QApplication::focusWidget())
        return;
    const bool isThere = field && field->isVisible(); // editors in lists are gone now
    if (QWidget *next = isThere ? field : around)
        next->setFocus();
    if (text && isThere)
        text->setTextCursor(caret);
}

bool AppDelegate::peopleLetItEnd()
{
    // The questions below run their own event loops, so a second request to quit or log out can
    // arrive meanwhile. It gets a no, and the first one goes on. The flag is reset on every way
    // out.
    if (m_isAskingToQuit)
        return false;
    const QScopedValueRollback asking(m_isAskingToQuit, true);
    saveWhatIsBeingTyped();
    if (peopleWantWorkToGoOn())
        return false;
    caListFinishedCatalogs(); // so that people are told if these can't be kept
    return m_database->mayQuit();
}

void AppDelegate::terminate()
{
    if (peopleLetItEnd())
        terminateWithoutAsking();
}

// The session manager ends the program later, after all programs have agreed.
void AppDelegate::askBeforeLogout(QSessionManager &session)
{
    // If the session manager allows no questions, nothing is asked and the logout isn't held up.
    if (session.allowsInteraction() && !peopleLetItEnd())
        session.cancel();
}

// Saving can take a moment, and the process can't end while one of its threads waits for a server that
// doesn't respond. Hide the windows so that people don't notice.
static void removeWindows()
{
    struct Deaf : QObject {
        bool eventFilter(QObject *, QEvent *) override { return true; }
    } deaf; // otherwise the windows would remember that people closed them
    // Holds until this function returns, because Qt drops an event filter when its object is
    // destroyed.
    qApp->installEventFilter(&deaf);
    for (QWindow *window : QGuiApplication::topLevelWindows())
        window->setVisible(false); // directly, without handling events, since the display may be gone
}

// Differs from the usual EXIT_FAILURE of 1, so that whoever started the program can tell lost
// changes from a failed start.
static constexpr int exitWithUnsavedChanges = 3;

// This can run inside any nested event loop, so don't unwind the stack, destroy objects or join threads.
void AppDelegate::terminateWithoutAsking()
{
    // Nobody can answer an alert now, so each goes to the log, and is also taken as a sign that
    // writing fails. This and the other local objects stay in force to the very end, since _Exit()
    // runs no destructors.
    struct OnlyLogged : AlertPresenter {
        int present(const Alert &alert) override
        {
            EditedItems::writingFails();
            return logAlert(alert);
        }
    };
    const Installed<OnlyLogged> alerts;
    const EditedItems::LeftToNextStart left;
    struct NeverWritten : UnwrittenEdits {
        bool write() override { return false; }
    };
    const Installed<NeverWritten> noMoreUndo; // a press that still waits must not change what is being saved
    if (m_bus)
        m_bus->failUnanswered();
    stopAwaitingServers();
    // What is still being typed comes first, so that the steps below and the saving of the
    // database include it.
    Notifications::center().post(Notify::Quitting); // windows save what is being typed; searches end
    VXInspector::writeWhatStillWaits();
    if (UnsavedTexts *unsaved = UnsavedTexts::current())
        unsaved->tell();
    caCancelAllRuns();
    // Has to come before saveForQuitting(), which would otherwise miss these edits.
    EditedItems::writeWhatWaits();
    RunLoop::stopWaiting();
    VXVextalDelegate::sharedDelegate().appWillQuit();
    removeWindows();
    const bool isAllSaved = m_database->saveForQuitting();
    // Only a complete save may declare the edits done. After a failure this is skipped, but the
    // preferences are still saved and the cleaning up goes on.
    if (isAllSaved)
        EditedItems::allIsSaved();
    VXPrefsManager::singleton().savePrefs();
    // The child processes end first, so that they can't create more temporary files after these
    // are deleted.
    platform::ChildProcess::endAll();
    feDeleteAllTavrolindTempFiles(); // those of Glintwick, which had no time to delete them
    platform::UnfinishedFile::removeAll();
    // Given up only after saving, so that a new start can't open the database while this process
    // still writes it.
    m_instance.release();
    // _Exit() doesn't flush the C streams, so buffered output would be lost without this.
    std::fflush(nullptr);
    std::_Exit(isAllSaved ? EXIT_SUCCESS : exitWithUnsavedChanges);
}

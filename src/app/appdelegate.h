#pragma once

#include "app/outsiderequests.h"
#include "app/singleinstance.h"
#include "catalog/items/itemref.h"

#include <QPointer>
#include <memory>

class BusObject;
class ItemWindowController;
class MainMenu;
class QSessionManager;
class Tools;
class VXCatalogServerEngine;
class VXCoreDatabase;
struct DialogHooks;
struct EngineHooks;

// Starts and ends the program, and is the only place where its parts are connected to each other. It lives as
// long as the process.
class AppDelegate : public QObject {
public:
    struct Options {
        QStringList addresses; // files and links to open
        bool unattended = false;
    };

    AppDelegate();
    ~AppDelegate() override;

    // Returns nothing if the program is now running, or else the exit status for this process.
    std::optional<int> start(const Options &options);
    // Asks people first if work would be lost. Returns only if they decide to stay.
    void terminate();
    [[noreturn]] void terminateWithoutAsking();

    VXMainWindowController &mainWindow() const { return *m_window; }
    MainMenu &mainMenu() const { return *m_menu; }
    RequestQueue &requestQueue() { return m_queue; }
    OutsideRequests &outsideRequests() const { return *m_outside; }
    ItemWindowController *frontmostWindow() const; // the last active window that shows items
    ItemList frontmostSelection() const;

private:
    void prepareEngines();
    void runGlobalMenuBar();
    void openBus(bool unattended);
    void offerCommands();
    void firstContact();
    MainMenu *makeMenu() const;
    void followItemWindows();
    bool peopleLetItEnd(); // asks them if work would be lost
    void askBeforeLogout(QSessionManager &session);

    SingleInstance m_instance;
    RequestQueue m_queue;
    std::unique_ptr<VXCoreDatabase> m_database;
    std::unique_ptr<Tools> m_tools;
    std::unique_ptr<EngineHooks> m_engineHooks;
    std::unique_ptr<DialogHooks> m_dialogHooks; // null when the program runs unattended
    std::unique_ptr<VXMainWindowController> m_window;
    std::unique_ptr<VXCatalogServerEngine> m_catalogServer;
    QPointer<ItemWindowController> m_frontWindow; // the last active one that shows items
    MainMenu *m_menu = nullptr; // the main window's
    std::unique_ptr<OutsideRequests> m_outside;
    std::unique_ptr<BusObject> m_bus; // null if there is no session bus
    bool m_isAskingToQuit = false;
};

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

// Brings the program up and takes it down, and is the one place that introduces its parts to each other.
// It lives as long as the process.
class AppDelegate : public QObject {
public:
    struct Options {
        QStringList addresses; // to open
        bool unattended = false;
    };

    AppDelegate();
    ~AppDelegate() override;

    // Empty when the program now runs; else the status that this process ends with.
    std::optional<int> start(const Options &options);
    // Asks people when work would be lost. Returns only when they want to stay.
    void terminate();
    [[noreturn]] void terminateWithoutAsking();

    VXMainWindowController &mainWindow() const { return *m_window; }
    MainMenu &mainMenu() const { return *m_menu; }
    RequestQueue &requestQueue() { return m_queue; }
    OutsideRequests &outsideRequests() const { return *m_outside; }
    ItemWindowController *frontmostWindow() const; // that shows items
    ItemList frontmostSelection() const;

private:
    void prepareEngines();
    void runGlobalMenuBar();
    void openBus(bool unattended);
    void offerCommands();
    void firstContact();
    MainMenu *makeMenu() const;
    void followItemWindows();
    bool peopleLetItEnd(); // asks them when work would be lost
    void askBeforeLogout(QSessionManager &session);

    SingleInstance m_instance;
    RequestQueue m_queue;
    std::unique_ptr<VXCoreDatabase> m_database;
    std::unique_ptr<Tools> m_tools;
    std::unique_ptr<EngineHooks> m_engineHooks;
    std::unique_ptr<DialogHooks> m_dialogHooks; // null when unattended
    std::unique_ptr<VXMainWindowController> m_window;
    std::unique_ptr<VXCatalogServerEngine> m_catalogServer;
    QPointer<ItemWindowController> m_frontWindow; // of those that show items
    MainMenu *m_menu = nullptr; // the main window's
    std::unique_ptr<OutsideRequests> m_outside;
    std::unique_ptr<BusObject> m_bus; // null without a session bus
    bool m_isAskingToQuit = false;
};

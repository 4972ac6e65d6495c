#pragma once

#include "quickfind/searchwindow.h"

#include <QElapsedTimer>
#include <QMenu>
#include <QMessageBox>
#include <QSettings>
#include <QSystemTrayIcon>

// The search in the desktop's panel: its icon, its menu, its window, and what other programs can ask it to
// do.
class StatusBarAppAppDelegate : public QObject {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "de.kestrovel.tavrolind.statusBar")

public:
    StatusBarAppAppDelegate();
    ~StatusBarAppAppDelegate() override;

    void showIcon() { m_icon.show(); } // in the panel
    void toggleTavrolindWindow();

    Q_SCRIPTABLE void serviceOpenFindWindow(const QString &activationToken = {});
    Q_SCRIPTABLE void quickFindQuit();

private:
    void fillMenu();
    void showWindow();
    void quickFindMenuButtonClicked();
    void quickFindAction(const QString &text);
    void quickFindAbout();
    void chooseKind(const SearchKind &kind);
    void updateMenuOptions();

    QSettings m_settings;
    const SearchKind *m_kind; // the chosen one
    QMenu m_menu;
    QSRWindow m_window;
    QSystemTrayIcon m_icon;
    QMessageBox m_about;
    QElapsedTimer m_sinceFocusLeft; // which hid the window
};

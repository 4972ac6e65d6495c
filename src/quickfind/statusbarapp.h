#pragma once

#include "quickfind/searchwindow.h"

#include <QElapsedTimer>
#include <QMenu>
#include <QMessageBox>
#include <QSettings>
#include <QSystemTrayIcon>

// The search in the desktop's panel: its icon, menu and window, and the requests that other programs can
// send.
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
    const SearchKind *m_kind; // the selected one
    QMenu m_menu;
    QSRWindow m_window;
    QSystemTrayIcon m_icon;
    QMessageBox m_about;
    QElapsedTimer m_sinceFocusLeft; // since the window was hidden because it lost the focus
};

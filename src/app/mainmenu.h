#pragma once

#include <QMenuBar>

// The menu bar of every window that shows items. Its entries refer to commands by name
// (controls/commands/commands.h).
class MainMenu : public QMenuBar {
public:
    explicit MainMenu(QWidget *parent = nullptr);

    QMenu *windowMenu() const { return m_windowMenu; }
    // Makes the shortcuts also work in windows that have no menu bar, except dialogs. Call it for one menu
    // bar only, or the shortcuts would be ambiguous there.
    void lendShortcuts();
    // Finds an entry by the titles that people see, also in submenus one level down. Null if there is none or
    // it is disabled.
    QAction *enabledItem(const QString &title, const QString &menuTitle) const;

private:
    void lendShortcutsTo(QWidget *window);

    QMenu *m_windowMenu = nullptr;
};

#pragma once

#include <QMenuBar>

// The menu bar of each window that shows items. Its items name commands (controls/commands/commands.h).
class MainMenu : public QMenuBar {
public:
    explicit MainMenu(QWidget *parent = nullptr);

    QMenu *windowMenu() const { return m_windowMenu; }
    // Its shortcuts also work in every window that is no dialog and has no menu bar. For one bar only, or
    // they would be ambiguous there.
    void lendShortcuts();
    // By the titles that people read; also one submenu deeper. Null when there is none, or it is disabled.
    QAction *enabledItem(const QString &title, const QString &menuTitle) const;

private:
    void lendShortcutsTo(QWidget *window);

    QMenu *m_windowMenu = nullptr;
};

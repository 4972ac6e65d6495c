#pragma once

#include <QMenuBar>

// The one menu bar of the program. Its items name commands (controls/commands/commands.h), and their
// shortcuts work in every window that is no dialog.
class MainMenu : public QMenuBar {
public:
    explicit MainMenu(QWidget *parent = nullptr);

    QMenu *windowMenu() const { return m_windowMenu; }
    // By the titles that people read; also one submenu deeper. Null when there is none, or it is disabled.
    QAction *enabledItem(const QString &title, const QString &menuTitle) const;

private:
    void lendShortcutsTo(QWidget *window);

    QMenu *m_windowMenu = nullptr;
};

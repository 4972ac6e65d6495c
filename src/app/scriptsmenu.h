#pragma once

#include <QMenu>

// Lists the programs in the user's Scripts folder, with subfolders as submenus. Scripts run as separate
// processes and call back over the bus. The menu is filled each time it opens.
class VXAppleScriptMenu : public QMenu {
public:
    explicit VXAppleScriptMenu(QWidget *parent = nullptr);

    static QString scriptsFolderPath(); // creates it if it's missing; null if that fails

private:
    void setupDefaultScripts();
    void addEntries(QMenu *menu, const QString &folder);
    void runScript(const QString &path);
};

#pragma once

#include <QMenu>

// The programs in people's Scripts folder, with its folders as submenus. They run beside us and call back
// over the bus. The menu is made anew whenever it opens.
class VXAppleScriptMenu : public QMenu {
public:
    explicit VXAppleScriptMenu(QWidget *parent = nullptr);

    static QString scriptsFolderPath(); // made when missing; null when it cannot be

private:
    void setupDefaultScripts();
    void addEntries(QMenu *menu, const QString &folder);
    void runScript(const QString &path);
};

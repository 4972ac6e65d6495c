#pragma once

#include <QList>

class QString;
class QWidget;

// A pane of the preferences window, and what it adds to the window's last line.
struct PreferencesPane {
    QWidget *contents;
    QList<QWidget *> buttons = {};
};

PreferencesPane generalPane();
PreferencesPane labelsPane();
PreferencesPane catalogingPane();
PreferencesPane audioCDsPane();
PreferencesPane onlinePane();

// Both tell people when they fail.
void saveLabelsToXML(const QString &path);
void loadLabelsFromXML(const QString &path);

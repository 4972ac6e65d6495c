#pragma once

#include <QList>

class QString;
class QWidget;

// A pane of the preferences window, and the buttons it adds to the window's bottom row.
struct PreferencesPane {
    QWidget *contents;
    QList<QWidget *> buttons = {};
};

PreferencesPane generalPane();
PreferencesPane labelsPane();
PreferencesPane catalogingPane();
PreferencesPane audioCDsPane();
PreferencesPane onlinePane();

// Both tell people if they fail.
void saveLabelsToXML(const QString &path);
void loadLabelsFromXML(const QString &path);

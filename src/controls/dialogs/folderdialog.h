#pragma once

#include <QStringList>

class QFileDialog;
class QWidget;

// Shows the desktop's own dialog for choosing a folder. If `parent` is null, it opens over the active window.
// If `start` is null, it starts where people last chose a folder. Returns null if they cancel.
QString askForFolder(QWidget *parent, const QString &title, const QString &button, const QString &start = {});

// Call this before askForFolders() to let people choose several folders. It uses Qt's own dialog, because the
// desktop's can't do that.
void letChooseSeveralFolders(QFileDialog &panel);

// The same with a dialog that the caller has prepared. In Qt's own dialog the sidebar lists the home folder,
// Pictures and the volumes.
QStringList askForFolders(QFileDialog &panel, const QString &button, const QString &start = {});

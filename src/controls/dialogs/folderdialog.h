#pragma once

#include <QStringList>

class QFileDialog;
class QWidget;

// The desktop's own panel for one folder. Without `parent` it opens over the window that people work in, and
// without `start` where they chose last. Null when they cancel.
QString askForFolder(QWidget *parent, const QString &title, const QString &button, const QString &start = {});

// Before askForFolders(): people may choose several at once, which takes Qt's own panel.
void letChooseSeveralFolders(QFileDialog &panel);

// The same with a panel that the caller has prepared. Qt's own gets home, Pictures and the volumes as places.
QStringList askForFolders(QFileDialog &panel, const QString &button, const QString &start = {});

/*
 * Sets up a QFileDialog for folders, runs it and returns the chosen paths without a slash at the
 * end. Both ways of asking end in askForFolders(), which keeps the file mode if it already fits
 * and remembers where to start next time.
 */
#include "controls/dialogs/folderdialog.h"

#include "controls/dialogs/windowposition.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/text/common.texts.h"
#include "platform/volumes/volumes.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QSplitter>
#include <QStandardPaths>

static const Pref<QString> lastBrowsedFolder{"lastBrowsedFolder"};

static QList<QUrl> usualPlaces()
{
    QStringList paths = {
        QDir::homePath(), QStandardPaths::writableLocation(QStandardPaths::PicturesLocation)};
    paths.removeIf([](const QString &path) { return !feLeadsToFolder(path); });
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (volume.browsable)
            paths << volume.mountPath;
    }
    // A volume can be mounted at a folder that is already listed. The first entry stays, so the
    // home folder remains on top.
    paths.removeDuplicates();
    QList<QUrl> places;
    for (const QString &path : std::as_const(paths))
        places << QUrl::fromLocalFile(path);
    return places;
}

void letChooseSeveralFolders(QFileDialog &panel)
{
    // This has to come first, because the views sought below exist only in Qt's own dialog.
    panel.setOptions(QFileDialog::DontUseNativeDialog | QFileDialog::ReadOnly);
    panel.setFileMode(QFileDialog::Directory);
    for (const char *name : {"listView", "treeView"}) {
        if (auto *view = panel.findChild<QAbstractItemView *>(name))
            view->setSelectionMode(QAbstractItemView::ExtendedSelection);
    }
}

QStringList askForFolders(QFileDialog &panel, const QString &button, const QString &start)
{
    constexpr int placesWidth = 150, foldersWidth = 450;
    const QString first = start.isNull() ? lastBrowsedFolder.get() : start;
    // Setting it again would turn off the selection of several folders.
    if (panel.fileMode() != QFileDialog::Directory)
        panel.setFileMode(QFileDialog::Directory);
    panel.setOption(QFileDialog::ShowDirsOnly);
    // The desktop's own dialog would show the ampersand.
    const bool isOurs = panel.testOption(QFileDialog::DontUseNativeDialog);
    panel.setLabelText(QFileDialog::Accept, isOurs ? '&' + button : button);
    panel.setLabelText(QFileDialog::Reject, Text::Cancel());
    // The remembered folder may have been deleted since, or its volume unmounted.
    panel.setDirectory(feLeadsToFolder(first) ? first : QDir::homePath());
    panel.setSidebarUrls(usualPlaces());
    if (auto *splitter = panel.findChild<QSplitter *>())
        splitter->setSizes({placesWidth, foldersWidth});
    QStringList chosen = panel.exec() == QDialog::Accepted ? panel.selectedFiles() : QStringList();
    for (QString &folder : chosen)
        folder = QDir::cleanPath(folder); // people may type a slash at the end
    // Keeps the folder around the first choice: after /a/b, the next dialog starts in /a and shows
    // b among its neighbours. This relies on the cleaning above, since path() of "/a/b/" would be
    // /a/b. Cancelling leaves the old value.
    if (!chosen.isEmpty())
        lastBrowsedFolder.set(QFileInfo(chosen.first()).path());
    return chosen;
}

QString askForFolder(QWidget *parent, const QString &title, const QString &button, const QString &start)
{
    QFileDialog panel(parent ? parent : windowToCover(), title);
    // After a cancel the list is empty, and value() then gives a null string.
    return askForFolders(panel, button, start).value(0);
}

/*
 * Opens the files of items, shows them in the file manager and explains why a catalog can't be
 * reached. Opening runs in a fixed order: items that can't be opened are dropped, people confirm a
 * large number, disks are asked for, and the paths that exist go to the desktop or to a chosen
 * application. A missing file is reported once per run and the others still open.
 */
#include "inspector/commands/itemfiles.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/missingfiles.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "cataloging/volumes/mountcache.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/feedback/alerts.h"
#include "core/feedback/serverwork.texts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "online/windows/clouds/cloudcommands.h"
#include "platform/desktop/applications.h"
#include "platform/desktop/desktop.h"

#include <QApplication>
#include <QFileDialog>

namespace {
bool isThere(const VextalItem &item, const QString &path)
{
    // A null path means that no path was found for the item. The message then shows the item's
    // name in place of the path.
    if (!path.isNull() && feFileExists(path))
        return true;
    if (!path.isNull())
        TavLog(formatText("File path '%@' not found", {path}));
    ioErrorNameRef(
        Text::ToFindOriginal, whyNotFound(path, item.realToken().catID), path.isNull() ? item.name() : path);
    return false;
}

ItemList thoseThatOpen(ItemList items)
{
    items.removeIf([](const ItemRef &item) { return !VXWorkspace::canOpen(*item); });
    return items;
}

// Tells people only about the first missing file, and nothing if they were just asked to insert a disk and
// didn't.
QStringList existingPaths(const ItemList &items)
{
    FileFinder finder;
    QStringList paths;
    bool wasTold = false;
    for (const ItemRef &item : items) {
        // Items on a medium that isn't brought are skipped without setting wasTold, so a missing
        // file later in the list is still reported.
        if (!item->isLooseFile() && !finder.bringMedium(item->catalogID()))
            continue;
        const QString path = finder.path(*item);
        // After the first report the files are only checked silently. If A and C are missing and B
        // exists, people hear about A, and B is opened.
        if (wasTold ? feFileExists(path) : isThere(*item, path))
            paths << path;
        else
            wasTold = true;
    }
    paths.removeDuplicates(); // for several files in an archive, open the archive once
    return paths;
}

bool mayOpen(qsizetype files)
{
    constexpr int mostWithoutAsking = 9;
    // Nine files open at once; ten bring up the question.
    return files <= mostWithoutAsking || confirm(Text::OpenFilesQuestion(files), {}, Text::OK);
}

void tellNoApplication(const QString &path)
{
    displayMessageAndInformation(Text::NoApplicationOpensThis(), path);
}
}

QString whyOffline(quint32 catalog)
{
    if (isCloudCatalog(catalog))
        return Text::FilesLieOnline();
    // The null text tells callers that the files can be reached, so this test must precede those
    // that look for a reason.
    if (!catalogStartPath(catalog).isNull())
        return {};
    // The volume is mounted although the start path is missing, so only the folder can be gone.
    // Its name is the last part of the path: "/Photos/Trips" gives "Trips".
    if (!ask<Volumes>()->mountedPath(catalog).isNull())
        return Text::FolderIsAway(dbGetCatalogString(catalog, CatalogString::FolderPath).section('/', -1));
    const QString volume = dbGetCatalogString(catalog, CatalogString::VolumeName);
    const QString name = volume.isEmpty() ? dbGetCatalogString(catalog, CatalogString::Name) : volume;
    return hangingVolumeOf(catalog).isNull() ? Text::MediumIsAway(name) : Text::WaitingForServer(name);
}

bool VXWorkspace::canOpen(const VextalItem &item)
{
    if (item.isLooseFile()) // folders are opened in the file manager
        return true;
    // A package is a folder that opens like a file, so it passes where other folders don't.
    return item.realToken().theClass == ItemClass::Item && (!item.isFolder() || item.isPackage())
        && !isInCloud(item) && !item.isAudioTrack();
}

void VXWorkspace::revealVXItemInFinder(const VextalItem &item)
{
    FileFinder finder;
    if (item.realToken().theClass == ItemClass::Item && !finder.bringMedium(item.catalogID()))
        return;
    const QString path = finder.path(item);
    const auto tell = [path] { tellNoApplication(path); };
    // Failure can show up at once as a false result or later through the callback, and both lead
    // to the same message.
    if (isThere(item, path) && !platform::revealFiles({path}, tell))
        tell();
}

void VXWorkspace::openFiles(const ItemList &items)
{
    const ItemList files = thoseThatOpen(items);
    if (!mayOpen(files.size()))
        return;
    // Shared by the callbacks of all files, which may run after this function has returned. The
    // first one to fail sets it and speaks, and the others stay silent.
    const auto wereTold = std::make_shared<bool>(false);
    for (const QString &path : existingPaths(files)) {
        const auto tell = [=] {
            if (!std::exchange(*wereTold, true))
                tellNoApplication(path);
        };
        // An immediate failure ends the loop, so the remaining files aren't tried.
        if (!platform::openWithDesktop(path, tell))
            return tell();
    }
}

void VXWorkspace::openFiles(const ItemList &items, const platform::Application &application)
{
    const ItemList files = thoseThatOpen(items);
    const QStringList paths = mayOpen(files.size()) ? existingPaths(files) : QStringList();
    // All paths go to the application in a single launch. The list is empty if people declined or
    // no file was found, and then nothing is launched.
    if (!paths.isEmpty() && !platform::launch(application, paths)) {
        TavLog(
            formatText("openFile:withApplication failed for %@  and %@", {paths.first(), application.name}));
        tellNoApplication(paths.first());
    }
}

void VXWorkspace::openFilesWithSelectApp(const ItemList &items)
{
    QFileDialog panel(
        QApplication::activeWindow(), Text::ChooseApplication(), platform::applicationsFolder());
    panel.setFileMode(QFileDialog::ExistingFile);
    panel.setLabelText(QFileDialog::Accept, Text::Open());
    if (panel.exec() != QDialog::Accepted)
        return;
    // value(0) gives an empty string for an empty selection, where first() would need an element.
    const QString path = panel.selectedFiles().value(0);
    if (const std::optional<platform::Application> application = platform::applicationAt(path))
        openFiles(items, *application);
    else
        displayMessageAndInformation(Text::NotAnApplication(), path);
}

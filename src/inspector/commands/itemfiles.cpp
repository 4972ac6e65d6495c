#include "inspector/commands/itemfiles.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/services.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/feedback/alerts.h"
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "inspector/commands/commands.texts.h"
#include "platform/applications.h"
#include "platform/desktop.h"

#include <QApplication>
#include <QFileDialog>
#include <QRegularExpression>
#include <future>

namespace {

bool isThere(const VextalItem &item, const QString &path)
{
    if (!path.isNull() && feFileExists(path))
        return true;
    if (!path.isNull())
        TavLog(formatText("File path '%@' not found", {path}));
    ioErrorNameRef(Text::ToFindOriginal, Result::FileNotFound, path.isNull() ? item.name() : path);
    return false;
}

ItemList thoseThatOpen(ItemList items)
{
    items.removeIf([](const ItemRef &item) { return !VXWorkspace::canOpen(*item); });
    return items;
}

// Of those that are missing, people hear of the first. Who did not bring a medium knows already.
QStringList existingPaths(const ItemList &items)
{
    FileFinder finder;
    QStringList paths;
    bool wasTold = false;
    for (const ItemRef &item : items) {
        if (!finder.bringMedium(item->catalogID()))
            continue;
        const QString path = finder.path(*item);
        if (wasTold ? feFileExists(path) : isThere(*item, path))
            paths << path;
        else
            wasTold = true;
    }
    paths.removeDuplicates(); // what lies in one archive opens it once
    return paths;
}

bool mayOpen(qsizetype files)
{
    constexpr int mostWithoutAsking = 9;
    return files <= mostWithoutAsking || confirm(Text::OpenFilesQuestion(files), {}, Text::OK);
}

void tellNoApplication(const QString &path)
{
    displayMessageAndInformation(Text::NoApplicationOpensThis(), path);
}

QString freePath(const QString &folder, const QString &source)
{
    const QFileInfo file(source);
    if (!feFileExists(folder + '/' + file.fileName()))
        return folder + '/' + file.fileName();
    return folder + '/'
        + (file.isDir() || file.suffix().isEmpty()
                ? feGetUniqueFolderName(folder, file.fileName())
                : feGetUniqueFileName(folder, file.completeBaseName(), file.suffix()));
}

// A film takes minutes, and the window goes on being drawn.
int copyInBackground(const VextalItem &item, const QString &target)
{
    std::future<int> result = std::async(std::launch::async, [&] { return item.writePromiseToPath(target); });
    while (result.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
        VXModalProgress::sharedProgress().runEventLoopOnce();
    return result.get();
}
}

bool FileFinder::bringMedium(quint32 catalog)
{
    if (!m_media.contains(catalog)) {
        const CatalogServices &services = catalogServices();
        m_media.insert(
            catalog, !services.mountedPath(catalog).isNull() || !services.pleaseInsert(catalog).isNull());
    }
    return m_media.value(catalog);
}

QString FileFinder::path(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    if (real.theClass != ItemClass::Item)
        return item.currentPath(false);
    if (!bringMedium(real.catID))
        return {};
    const QString path = dbGetCatalogItemPath(real.catID, real.catItemID, PathOption::MountDiskImages);
    return item.isMetaCatalogItem() ? firstFrameOfSequence(path) : path;
}

QString firstFrameOfSequence(const QString &path)
{
    static const QRegularExpression sequence(R"(^(.*/)?([^/\[]*)\[([^/]*)\.\.\.[^/]*\]([^/\]]*)\.sequence$)",
        QRegularExpression::CaseInsensitiveOption);
    return path.isNull() ? path : QString(path).replace(sequence, R"(\1\2\3\4)");
}

bool VXWorkspace::canOpen(const VextalItem &item)
{
    return item.realToken().theClass == ItemClass::Item && (!item.isFolder() || item.isPackage());
}

void VXWorkspace::revealVXItemInFinder(const VextalItem &item)
{
    FileFinder finder;
    if (item.realToken().theClass == ItemClass::Item && !finder.bringMedium(item.catalogID()))
        return;
    const QString path = finder.path(item);
    if (isThere(item, path) && !platform::revealFiles({path}))
        tellNoApplication(path);
}

void VXWorkspace::openFiles(const ItemList &items)
{
    const ItemList files = thoseThatOpen(items);
    if (!mayOpen(files.size()))
        return;
    for (const QString &path : existingPaths(files)) {
        if (!platform::openWithDesktop(path))
            return tellNoApplication(path);
    }
}

void VXWorkspace::openFiles(const ItemList &items, const platform::Application &application)
{
    const ItemList files = thoseThatOpen(items);
    const QStringList paths = mayOpen(files.size()) ? existingPaths(files) : QStringList();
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
    const QString path = panel.selectedFiles().value(0);
    if (const std::optional<platform::Application> application = platform::applicationAt(path))
        openFiles(items, *application);
    else
        displayMessageAndInformation(Text::NotAnApplication(), path);
}

bool VXWorkspace::copyFiles(const ItemList &items, const QString &folder)
{
    VXModalProgress &progress = VXModalProgress::sharedProgress();
    progress.initProgress(Text::WritingFiles(), {}, quint64(items.size()), Text::Stop, 0.5);
    progress.setEveryNthItem(1);
    FileFinder finder;
    qsizetype copied = 0;
    for (const ItemRef &item : items) {
        if (item->realToken().theClass == ItemClass::Item && !finder.bringMedium(item->catalogID()))
            continue;
        const QString source = finder.path(*item);
        if (!isThere(*item, source))
            break;
        progress.setStatusString(item->name());
        const bool isIntoItself = (folder + '/').startsWith(source + '/');
        if (const int error =
                isIntoItself ? Result::BadParameter : copyInBackground(*item, freePath(folder, source))) {
            ioErrorNameRef(Text::ToWriteExportedFile, error, item->name());
            break;
        }
        ++copied;
        if (progress.increaseProgressValue())
            break;
    }
    progress.removeProgress();
    return copied == items.size();
}

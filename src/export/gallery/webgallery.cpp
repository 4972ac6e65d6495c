/*
 * Exports a web gallery for each container and returns the path of an index page to show. Each
 * gallery is written to a hidden folder beside its final place and renamed at the end. One
 * FileFinder and one list of failures serve all containers, and the failures are reported together
 * after the loop. Cancelling, a failure that must stop the export, or a lost volume ends the loop.
 */
#include "export/gallery/webgallery.h"

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/containers.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "core/text/common.texts.h"
#include "export/gallery/gallery.texts.h"
#include "export/gallery/galleryexport.h"
#include "export/gallery/galleryfoldernames.h"
#include "platform/files/unfinished.h"

#include <filesystem>

std::span<const ItemOrder> galleryOrders()
{
    // Built once and kept, because the returned span points into it. The extra order goes last, so
    // the indices of the others match itemOrders().
    static const auto orders = [] {
        std::vector<ItemOrder> all(itemOrders().begin(), itemOrders().end());
        all.push_back({Text::CatalogOrder});
        return all;
    }();
    return orders;
}

bool isGalleryContainer(const VextalItem &item)
{
    return isContainer(item);
}

namespace {
// Cancels the export if an update finds that some of its items were renamed, moved or deleted.
class UpdateWatch {
public:
    // The callbacks keep references to both arguments and to this object, so the arguments must
    // outlive it.
    UpdateWatch(const GalleryExport &gallery, Progress &progress)
    {
        Notifications &center = Notifications::center();
        // This cancels without setting a changed catalog, so no message about one follows.
        center.observe(Notify::DatabaseWillLoad, &m_observer, [&] { progress.cancel(); });
        center.observe(Notify::CatalogUpdated, &m_observer, [&] {
            if (const QString changed = gallery.seen().changedCatalog(); !changed.isNull()) {
                m_changed = changed;
                progress.cancel();
            }
        });
    }
    const QString &changedCatalog() const { return m_changed; }

private:
    QString m_changed; // its name
    QObject m_observer;
};

Result giveName(const QString &hidden, const QString &path)
{
    // If nothing was written, there is nothing to rename, and that counts as success.
    return feFileExists(hidden) ? feMoveItem(hidden, path) : Result(Result::Ok);
}

// Tries the name for a moment. Memory cards don't allow all characters.
std::error_code errorOfFolder(const QString &path)
{
    const std::filesystem::path folder = fileSystemPath(path).toStdString();
    std::error_code error;
    // The path must be unused: create_directory() reports no error for an existing folder, and
    // remove() would then delete it if it is empty.
    std::filesystem::create_directory(folder, error);
    if (!error)
        std::filesystem::remove(folder, error);
    return error;
}
}

// Tells people what is wrong with the template before any folder is touched. Only the design
// matters here, so the other settings keep their defaults.
bool isUsable(const GalleryTemplate &design)
{
    switch (GalleryPages({.design = design}).problem()) {
    case GalleryPages::Problem::NoIndex:
        displayMessage(Text::TemplateWithoutIndex(design.title));
        return false;
    case GalleryPages::Problem::NoPlaceForItems:
        displayMessage(Text::IncompleteTemplate(design.title));
        return false;
    case GalleryPages::Problem::None:
        break;
    }
    return true;
}

QString exportWebGalleries(const ItemList &containers, const GallerySettings &settings, const QString &folder)
{
    if (!isUsable(settings.design))
        return {};
    QString firstPage;
    FileFinder finder;
    GalleryFailures failures;
    const TargetFolder target(folder);
    QString changed;
    for (const ItemRef &container : containers) {
        const QString name = container->name();
        // A copy for each container, so that the name filled in for one isn't used for the next.
        GallerySettings own = settings;
        if (own.name.isEmpty())
            own.name = name;
        PanelProgress progress({.title = name, .caption = Text::WritingGallery, .stopButton = Text::Cancel});
        GalleryExport gallery(own, progress, finder, failures);
        const UpdateWatch watch(gallery, progress);
        const auto freePath = [&] {
            return folder + '/' + feGetUniqueFolderName(folder, galleryFolderName(name));
        };
        // The gallery gets its name at the end, so that nobody publishes half of one after a crash.
        platform::UnfinishedFile unfinished(platform::hiddenNameBeside(fileSystemPath(folder + "/gallery")));
        const QString hidden = fileNameText(unfinished.path());
        QString path = freePath();
        failures.showAs(hidden, path);
        const int result = runJob(progress, [&](Progress &) -> int {
            // Trying the name first avoids a long export that fails only when it is renamed.
            if (const std::error_code error = errorOfFolder(path)) {
                failures.addMissingFolder(error, path);
                return Result::Ok; // the next gallery may have a better name
            }
            {
                const ManyItemReads reads;
                gallery.exportOneFolderToHTML(container, hidden, {own.name, {}});
            }
            path = freePath(); // another program may have taken the name meanwhile
            // Checked before the renaming, so that a lost volume is reported as such and ends the
            // loop below, while other errors let the next container have its turn.
            const bool isLost = !target.isThere();
            const Result error = isLost ? Result(Result::NoSuchVolume) : giveName(hidden, path);
            if (!error)
                return Result::Ok;
            failures.addUnwritten(error, path);
            unfinished.giveUp();
            return isLost ? error : Result(Result::Ok); // then the next gallery can't be written, either
        });
        changed = watch.changedCatalog();
        // The job doesn't check for cancelling before it renames, so a partial gallery can already
        // be at `path`, which holds the name chosen last.
        if (progress.isCancelled() || failures.mustStop()) { // half a gallery would look whole
            const auto remove = [&](Progress &) {
                platform::removeUnfinished(fileSystemPath(path));
                return Result::Ok;
            };
            // A result other than Ok means that the Trash didn't take the folder, so it is deleted
            // directly.
            if (feFileExists(path) && feMovePathToTrash(path)) // many shares have no Trash
                std::ignore = runJob(progress, remove);
            // Galleries finished earlier stay on disk, but no page is returned for them.
            firstPage.clear();
            break;
        }
        // Each further gallery replaces this path, so after several the last one with an index
        // page is returned.
        if (feFileExists(path + "/index.html"))
            firstPage = path + "/index.html";
        if (result != Result::Ok)
            break;
    }
    failures.tell();
    if (!changed.isNull())
        tellCatalogHasChanged(changed);
    return firstPage;
}

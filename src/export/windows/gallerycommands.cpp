/*
 * Adds the menu command that exports the selected containers as web galleries. It asks for the
 * settings and then for a folder, both within one question for askAbout(), and writes the files
 * after that. At the end it opens the resulting page in the browser or tells where the files are.
 */
#include "export/windows/gallerycommands.h"

#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/itemdialog.h"
#include "core/feedback/passingnotes.h"
#include "core/feedback/sounds.h"
#include "core/feedback/webpage.h"
#include "export/gallery/gallery.texts.h"
#include "export/windows/webgallerycontroller.h"
#include "export/windows/windows.texts.h"

#include <QUrl>

namespace {
void exportItemListToHTML(const ItemRequest &request)
{
    ItemList containers;
    // One suitable item is enough to offer the command, so the selection can also hold items that
    // can't become a gallery.
    std::ranges::copy_if(request.items, std::back_inserter(containers),
        [](const ItemRef &item) { return isGalleryContainer(*item); });
    std::optional<GallerySettings> settings;
    QString folder;
    VXWebGalleryController dialog(containers, request.window.widget);
    const auto question = [&] {
        if (dialog.exec() != QDialog::Accepted)
            return false;
        // Even after the dialog is accepted, there may be no settings; this ends the command like
        // cancelling.
        settings = dialog.startExport();
        if (!settings)
            return false;
        folder = askForFolder(request.window.widget, Text::ChooseGalleryFolder(), Text::ExportGallery());
        return !folder.isNull();
    };
    // Past this point settings has a value, because the question returns true just after setting
    // it.
    if (!askAbout(containers, question, ItemUse::OnlyReads))
        return;
    const QString page = exportWebGalleries(containers, *settings, folder);
    ask<Sounds>()->playShortSound();
    if (page.isNull())
        return;
    if (dialog.opensInBrowser())
        openWebPage(QUrl::fromLocalFile(page).toString(QUrl::FullyEncoded));
    else
        tellWhereFilesAre(containers.size(), folder, Text::OneGalleryExported, Text::GalleriesExported);
}

const ItemCommand galleryRows[] = {
    {"exportWebGallery", Text::MenuWebGallery, MenuPlace(Text::MenuExport), any<isGalleryContainer>,
        exportItemListToHTML},
};
}

std::span<const ItemCommand> galleryCommands()
{
    return galleryRows;
}

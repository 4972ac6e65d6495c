#include "export/windows/sheetcommands.h"

#include "catalog/entries/missingfiles.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/itemdialog.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "export/windows/moviesheetdialog.h"
#include "export/windows/photosheetdialog.h"
#include "export/windows/sheets.texts.h"
#include "export/windows/windows.texts.h"
#include "metadata/ondisk/finderitem.h"

#include <QApplication>
#include <QFileInfo>
#include <QUrl>

namespace {
void showMovieContactSheetForItems(const ItemList &movies, QWidget *parent)
{
    if (movies.isEmpty())
        return QApplication::beep();
    const VextalItem &first = *movies.first();
    if (const QString path = first.currentPath(true); !feFileExists(path))
        return ioErrorNameRef(
            Text::ToFindOriginal, whyNotFound(path, first.realToken().catID), first.name());
    QSRMovieContactSheet dialog(movies, parent);
    if (!askAbout(movies, dialog))
        return;
    makeMovieSheets(movies, dialog.sheets());
}

void movieContactSheet(const ItemRequest &request)
{
    ItemList movies;
    std::ranges::copy_if(request.items, std::back_inserter(movies),
        [](const ItemRef &item) { return canMakeContactSheetForItem(*item); });
    showMovieContactSheetForItems(movies, request.window.widget);
}

struct PhotosForSheet {
    ItemList items;
    QString title;
};

PhotosForSheet childrenOf(const ItemRef &container)
{
    return container ? PhotosForSheet{container->subNodes(), container->name()} : PhotosForSheet();
}

ItemRef shownRootOf(const ItemRequest &request)
{
    return request.window.widget && request.window.controller ? request.window.controller->rootItem()
                                                              : nullptr;
}

bool isInsideCatalog(const ItemRef &item)
{
    return RealItem(*item).isItem();
}

// Uses the selected files and folders if there are several. Otherwise, uses everything shown in the same
// folder, or the contents of the first selected item.
PhotosForSheet photosForSheet(const ItemRequest &request)
{
    const ItemRef root = shownRootOf(request);
    if (request.items.isEmpty())
        return childrenOf(root);
    const ItemRef &first = request.items.first();
    if (!isInsideCatalog(first))
        return childrenOf(first->canExpand() ? first : root);
    if (request.items.size() > 1 && std::ranges::all_of(request.items, isInsideCatalog))
        return {request.items, (root ? root : first->parentInScope())->name()};
    return childrenOf(root ? root : first->parentInScope());
}

void photoContactSheet(const ItemRequest &request)
{
    const PhotosForSheet photos = photosForSheet(request);
    if (photos.items.isEmpty())
        return QApplication::beep();
    KVPhotoContactSheet dialog(photos.items, photos.title, request.window.widget);
    if (askAbout(photos.items, dialog))
        PhotoSheet(photos.items, photos.title).writeContactSheetToFile(dialog.file());
}

bool mayBeOnSheet(const VextalItem &item)
{
    return item.canExpand() || RealItem(item).isItem();
}

void describePhotoSheet(const ItemRequest &request, CommandState &state)
{
    const std::span<const ItemRef> sample = request.sample();
    state.enabled = !photosForSheet({ItemList(sample.begin(), sample.end()), request.window}).items.isEmpty();
}

const ItemCommand sheetRows[] = {
    {"movieContactSheet", Text::MenuMovieSheet, MenuPlace(Text::MenuExport), any<canMakeContactSheetForItem>,
        movieContactSheet},
    {"photoContactSheet", Text::MenuPhotoSheet, MenuPlace(Text::MenuExport), any<mayBeOnSheet>,
        photoContactSheet, nullptr, describePhotoSheet},
};
}

std::span<const ItemCommand> sheetCommands()
{
    return sheetRows;
}

void showMovieContactSheetForFiles(const QStringList &paths, QWidget *parent)
{
    ItemList movies;
    QStringList others;
    for (const QString &path : paths) {
        if (canMakeContactSheetForFilenameSuffix(QFileInfo(path).suffix()))
            movies << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
        else
            others << QFileInfo(path).fileName();
    }
    if (!others.isEmpty())
        displayMessageAndInformation(Text::NoMovieForSheet(), others.join('\n'));
    if (!movies.isEmpty())
        showMovieContactSheetForItems(movies, parent);
}

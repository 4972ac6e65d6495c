/*
 * Provides the menu commands that examine photos and videos. Each row of analysisCommands() joins
 * a test, which decides whether the command suits the chosen items, with a function that carries
 * it out. Most tests look at one item and are wrapped in any<> or one<>, while areTwoPhotos()
 * looks at the whole request. The functions hand the work to other windows or searches; only
 * comparePhotos() shows a result itself.
 */
#include "mediatools/windows/analysiscommands.h"

#include "catalog/items/filefinder.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/commands.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "mediatools/analysis/contentsearch.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/windows/analysis.texts.h"
#include "mediatools/windows/imageanalyzer.h"
#include "mediatools/windows/tagging.texts.h"
#include "mediatools/windows/tagsearcher.h"

#include <QLocale>

namespace {
bool isInCatalog(const VextalItem &item)
{
    const quint32 kind = item.realToken().theClass;
    return kind == ItemClass::Item || kind == ItemClass::Catalog;
}

void findFaces(const ItemRequest &request)
{
    // Only one catalog is searched, that of the first item that has one. For a catalog folder
    // followed by items from catalogs 3 and 5, it is catalog 3.
    const auto first =
        std::ranges::find_if(request.items, [](const ItemRef &item) { return isInCatalog(*item); });
    if (first == request.items.end())
        return;
    Commands::run("showMainWindow"); // it shows the results
    dbFindFacesForCatalogItems((*first)->realToken().catID);
}

bool hasCatalogs(const VextalItem &item)
{
    // Wider than isInCatalog(): a catalog folder is enough for finding by tag, but not for finding
    // faces.
    return isInCatalog(item) || item.realToken().theClass == ItemClass::CatalogFolder;
}

void findTag(const ItemRequest &request)
{
    QSRAITagSearcher::showTagSearcherForCatalogs(request.items);
}

bool mayHavePhotos(const VextalItem &item)
{
    // Catalogs and folders are accepted without looking inside, so they may turn out to have no
    // photos. A single item needs a photo thumbnail.
    return item.realToken().theClass == ItemClass::CatalogFolder
        || (isInCatalog(item) && (item.isCatalog() || item.isFolder() || item.hasPhotoThumbnail()));
}

void analyzePhotos(const ItemRequest &request)
{
    // One suitable item is enough to offer the command, so the others have to be filtered out
    // here.
    TavImageAnalyzer::startAnalysingItemList(thoseThat(mayHavePhotos, request.items), request.window.widget);
}

bool isFilm(const VextalItem &item)
{
    return item.isMovie() && hasFileToRead(item);
}

void analyzeVideo(const ItemRequest &request)
{
    TavVideoAnalyzer::startAnalysingAVideo(request.items, request.window.widget);
}

bool areTwoPhotos(const ItemRequest &request)
{
    // comparePhotos() relies on this: first() and last() must be two items, both with a thumbnail.
    return request.items.size() == 2
        && std::ranges::all_of(request.items, [](const ItemRef &item) { return item->hasPhotoThumbnail(); });
}

void comparePhotos(const ItemRequest &request)
{
    const float distance = imageEngineComparePhotos(
        request.items.first()->photoThumbnailData(), request.items.last()->photoThumbnailData());
    TavForceLog(formatText("imageEngineComparePhotos result %f", {distance}));
    // Must be tested first, or the constant would be shown as if it were a distance. Real
    // distances are rounded to two places, so 0.456 appears as 0.46, with the decimal sign of the
    // locale.
    if (distance == photosCannotBeCompared)
        displayMessage(Text::PhotosCannotBeCompared());
    else
        displayMessageAndInformation(
            Text::DistanceOfPhotos(QLocale().toString(distance, 'f', 2)), Text::DistanceOfPhotosNote());
}
}

std::span<const ItemCommand> analysisCommands()
{
    // Static, because the returned span only refers to the rows.
    static const ItemCommand rows[] = {
        {"findFacesAction", Text::MenuFindFaces, MenuPlace(Text::PhotoContentMenu), any<isInCatalog>,
            findFaces},
        {"findAutoTagsAction", Text::MenuFindByTag, MenuPlace(Text::PhotoContentMenu), any<hasCatalogs>,
            findTag},
        {"analyzeImages", Text::MenuAnalyzeImages, MenuPlace(Text::PhotoContentMenu), any<mayHavePhotos>,
            analyzePhotos},
        {"analyzeVideo", Text::MenuAnalyzeVideo, MenuPlace(Text::PhotoContentMenu), one<isFilm>,
            analyzeVideo},
        {"comparePhotos", Text::MenuComparePhotos, MenuPlace(Text::PhotoContentMenu), areTwoPhotos,
            comparePhotos},
    };
    return rows;
}

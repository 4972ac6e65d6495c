#include "mediatools/analysis/contentsearch.h"

#include "catalog/hooks/albums.h"
#include "catalog/storage/announce.h"
#include "core/feedback/alerts.h"
#include "mediatools/analysis/analysis.texts.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/analysis/picturewalk.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "search/found/foundpart.h"
#include "vision/seen.h"
#include "vision/vision.h"

void dbFindFacesForCatalogItems(quint32 catalog)
{
    const bool canLook = vision().can(VisionEngine::Faces);
    if (!canLook)
        displayMessageAndInformation(Text::FacesCannotBeFound(), Text::OnlyKnownPhotosAreFound());
    const auto look = [canLook](WalkedPicture &picture) {
        const quint64 flags = picture.item().details().number(ItemDetail::MoreFlags);
        if (flags & Seen::LookedForFaces || !canLook)
            return PictureNews{.isHit = bool(flags & Seen::AFace)};
        const PictureFacts facts = imageEngineAnalyseOneImage(picture.image(), PictureAspect::Faces);
        return facts.asNews(facts.hasFace.value_or(false));
    };
    findPictures({catalog}, {.title = Text::SearchingForFaces()}, {.look = look});
}

bool dbCatItemHasPossibleAutoTag(const QString &storedTags, const QString &text, double probability)
{
    constexpr double rounding = 1e-6; // stored probabilities are rounded
    return std::ranges::any_of(Seen::tagsIn(storedTags), [&](const PictureLabel &tag) {
        return tag.name.contains(text, Qt::CaseInsensitive) && tag.confidence + rounding >= probability;
    });
}

static PictureNews lookForTag(WalkedPicture &picture, const QString &text, double probability, bool canLook)
{
    const ItemDetails details = picture.item().details();
    const auto isHit = [&](const QString &tags) {
        return dbCatItemHasPossibleAutoTag(tags, text, probability);
    };
    const QString known = details.text(ItemDetail::AutomaticTags);
    if (details.number(ItemDetail::MoreFlags) & Seen::LookedForTags || !canLook)
        return {.isHit = isHit(known)};
    const PictureFacts facts = tagsOfActiveEngine(picture.image());
    return facts.asNews(isHit(facts.tags.value_or(QString()).isEmpty() ? known : *facts.tags));
}

static void findIntoAlbum(
    const QList<quint32> &catalogs, const ProgressLook &look, PictureTask task, const QString &name)
{
    quint32 album = 0;
    if (const Result error = ask<Albums>()->albumAtTop(name, &album))
        return ioErrorNameRef(Text::ToCreateAlbumForTag, error, name);
    announce(Notify::RevealInLibrary, {ItemClass::Album, album, 0});
    Result failure;
    task.found = [&](FoundPart &&hits) {
        std::vector<quint32> items;
        for (const FoundHit &hit : hits.hits)
            items.push_back(hit.item);
        if (const Result error = ask<Albums>()->addToAlbum(album, hits.catalog, items))
            failure = error;
    };
    searchPictures(catalogs, look, task);
    if (failure)
        ioErrorNameRef(Text::ToFillAlbum, failure, name);
}

void dbFindAutoKeywordsForCatalogs(
    const QList<quint32> &catalogs, const QString &text, const QString &album, double probability)
{
    const bool canLook = QSRSceneDetectorEngine::sharedController().canRun();
    if (!canLook)
        displayMessageAndInformation(Text::TagsCannotBeFound(), Text::OnlyKnownPhotosAreFound());
    const PictureTask task = {
        .look = [=](WalkedPicture &picture) { return lookForTag(picture, text, probability, canLook); }};
    const ProgressLook look = {.title = Text::SearchingForTag(text)};
    if (album.isEmpty())
        findPictures(catalogs, look, task);
    else
        findIntoAlbum(catalogs, look, task, album);
}

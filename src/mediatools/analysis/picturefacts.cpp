/*
 * Asks the vision engine about a picture and stores its answers in an item. In PictureFacts, an
 * unset value means that there is no answer, while false or an empty text means that nothing was
 * found. store() records this difference in the item's flags, and knownAspects() reads them later
 * to tell what needs no second look. asNews() packs the facts into a function that the walk calls
 * when it saves.
 */
#include "mediatools/analysis/picturefacts.h"

#include "catalog/media/filekinds.h"
#include "core/formats/imagedata.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "vision/seen.h"
#include "vision/vision.h"

PictureAspects possibleAspects()
{
    const std::pair<PictureAspect, VisionEngine::Skill> skills[] = {
        {PictureAspect::Faces, VisionEngine::Faces},
        {PictureAspect::Tags, VisionEngine::Labels},
        {PictureAspect::Text, VisionEngine::Text},
        {PictureAspect::Print, VisionEngine::Features},
    };
    PictureAspects possible;
    for (const auto &[aspect, skill] : skills)
        possible.setFlag(aspect, vision().can(skill));
    return possible;
}

PictureAspects knownAspects(const ItemDetails &details)
{
    const quint64 flags = details.number(ItemDetail::MoreFlags);
    PictureAspects known;
    known.setFlag(PictureAspect::Faces, flags & Seen::LookedForFaces);
    known.setFlag(PictureAspect::Tags, flags & Seen::LookedForTags);
    known.setFlag(PictureAspect::Text, flags & Seen::LookedForText);
    const QByteArray print = details.data(ItemDetail::AnalysisCache);
    // A print has no flag of its own. It counts as known only if it can be decoded, so an
    // unreadable one is computed again.
    known.setFlag(PictureAspect::Print, !print.isEmpty() && FeaturePrint::decode(print));
    return known;
}

static int storeDetails(const PictureFacts &facts, ItemDetails &details, bool isNewLook)
{
    quint64 flags = details.number(ItemDetail::MoreFlags);
    if (facts.hasFace) {
        const quint64 found = *facts.hasFace ? quint64(Seen::AFace) : 0;
        // Clears the old answer before adding the new one. If no face is found, AFace ends up
        // unset but LookedForFaces set, which differs from a picture that wasn't checked.
        flags = (flags & ~quint64(Seen::AFace)) | Seen::LookedForFaces | found;
    }
    if (facts.text)
        flags |= Seen::LookedForText;
    int error = Result::Ok;
    if (facts.tags) {
        flags |= Seen::LookedForTags;
        if (isNewLook || !facts.tags->isEmpty())
            error = details.setText(ItemDetail::AutomaticTags, *facts.tags);
    }
    if (!error && facts.print)
        error = details.setData(ItemDetail::AnalysisCache, facts.print->encode());
    // The flags are written last and only if the values were stored, so a failure doesn't mark an
    // aspect as looked for.
    return error ? error : details.setNumber(ItemDetail::MoreFlags, flags);
}

static bool isPhoto(const ItemEditor &item)
{
    const QByteArray onDisk = item.field(ItemField::NameOnDisk);
    return fteIsPhotoSuffix(QString::fromUtf8(onDisk.isEmpty() ? item.field(ItemField::Name) : onDisk));
}

int PictureFacts::store(ItemEditor &item, bool isNewLook) const
{
    const int error =
        item.editDetails([&](ItemDetails &details) { return storeDetails(*this, details, isNewLook); });
    if (error || !text || text->isEmpty())
        return error;
    // The details are already saved at this point, including LookedForText. The item therefore
    // counts as known even if its existing excerpt is kept.
    if (!item.field(ItemField::TextExcerpt).isEmpty() && !(isNewLook && isPhoto(item)))
        return Result::Ok;
    item.setFlag(ItemFlag::HasTextExcerpt, true);
    return item.setField(ItemField::TextExcerpt, text->toUtf8());
}

PictureNews PictureFacts::asNews(bool isHit, bool isNewLook) const
{
    PictureNews news = {.isHit = isHit};
    // The facts are copied into the function, because it runs after the look callback has
    // returned. Without facts it stays unset, and the walk has nothing to save.
    if (!isEmpty())
        news.store = [facts = *this, isNewLook](ItemEditor &item) { return facts.store(item, isNewLook); };
    return news;
}

PictureFacts imageEngineAnalyseOneImage(const QImage &picture, PictureAspects aspects)
{
    PictureFacts facts;
    // Empty facts leave the item unmarked, so a later order tries it again.
    if (picture.isNull())
        return facts;
    if (aspects & PictureAspect::Text) {
        if (const auto lines = vision().text(picture))
            facts.text = lines->join(' ');
    }
    if (aspects & PictureAspect::Tags) {
        if (const auto labels = vision().labels(picture))
            facts.tags = Seen::tagLines(*labels);
    }
    if (aspects & PictureAspect::Faces) {
        if (const auto faces = vision().faces(picture))
            facts.hasFace = !faces->isEmpty();
    }
    if (aspects & PictureAspect::Print)
        facts.print = FeaturePrint::of(picture);
    return facts;
}

PictureFacts tagsOfActiveEngine(const QImage &picture)
{
    constexpr int mostTags = 11;
    std::optional<PictureTags> tags;
    if (!picture.isNull())
        tags = QSRSceneDetectorEngine::sharedController().tagsForImage(picture);
    PictureFacts facts;
    if (!tags)
        return facts;
    QList<PictureLabel> labels;
    // The list is sorted by confidence before it is cut, so the least certain tags are dropped.
    for (const auto &[name, confidence] : QSRSceneDetectorEngine::surestFirst(*tags).mid(0, mostTags))
        labels << PictureLabel{name, confidence};
    facts.tags = Seen::tagLines(labels);
    return facts;
}

float imageEngineComparePhotos(const QByteArray &one, const QByteArray &other)
{
    const auto print = FeaturePrint::of(storedPicture(one)),
               otherPrint = FeaturePrint::of(storedPicture(other));
    return print && otherPrint ? float(print->distanceTo(*otherPrint)) : photosCannotBeCompared;
}

/*
 * Turns the options of a search into a function that judges one picture at a time.
 * SimilarPhotos::task() measures the reference once and picks the function for content, colors or
 * tags; the function holds copies of what it needs, so it doesn't depend on the options
 * afterwards. Data already stored for a photo is used before its image is asked for, and newly
 * found prints and tags are handed back with the verdict.
 */
#include "mediatools/similarity/similarphotos.h"

#include "core/preferences/pref.h"
#include "mediatools/analysis/picturefacts.h"
#include "mediatools/similarity/colorfinder.h"
#include "mediatools/similarity/imagecomparison.h"
#include "mediatools/similarity/picturecolors.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "vision/seen.h"

static const Pref<bool> keepsPrints{"useStoredSimilarImageData", true};

using Look = decltype(PictureTask::look);

static Look lookForContent(const KVImageComparisonVision &reference, double factor)
{
    // The preference is read once here, so a change during the search has no effect on it.
    return [=, keeps = keepsPrints.get()](WalkedPicture &picture) {
        std::optional<FeaturePrint> print;
        if (keeps)
            print = FeaturePrint::decode(picture.item().details().data(ItemDetail::AnalysisCache));
        PictureFacts facts;
        // The image is needed only if there is no usable stored print.
        if (!print && !picture.image().isNull()) {
            print = FeaturePrint::of(picture.image());
            // Set only for a new print, so a stored one isn't reported again.
            if (keeps)
                facts.print = print;
        }
        PictureNews news = facts.asNews(false);
        // Without a print, the photo is no hit and its similarity stays untouched.
        news.isHit = print && KVImageComparisonVision(*print).sameImage(reference, factor, &news.similarity);
        return news;
    };
}

template <typename Test>
static Look lookAtColors(const Test &isSimilar)
{
    return [=](WalkedPicture &picture) {
        // The image is requested inside the callback, so pictures with known colors aren't
        // decoded.
        const auto colors = colorsOfPicture(picture.data(), [&] { return picture.image(); });
        return PictureNews{.isHit = colors && isSimilar(*colors)};
    };
}

static Look lookForColors(const SimilarPhotos &wanted)
{
    const auto isSame = [exact = wanted.exactColors](const RgbColor &one, const RgbColor &other) {
        return exact ? one == other : colorsAreSimilar(one, other);
    };
    if (!wanted.mostUsedColors) {
        return lookAtColors([=, primary = TavColorFinder::primaryColorInImage(wanted.reference)](
                                const PictureColors &colors) { return isSame(primary, colors.primary); });
    }
    const QList<RgbColor> used =
        TavColorFinder::mostUsedColorsForImage(wanted.reference, PictureColors::mostColors);
    // Require more matches for similar colors, because each one can match several others.
    const qsizetype pairs = qMin<qsizetype>(wanted.exactColors ? 6 : 10, used.size());
    return lookAtColors([=](const PictureColors &colors) {
        qsizetype found = 0;
        // Counts pairs, not colors: if two neighboring colors are in both pictures, they can give
        // four pairs.
        for (const RgbColor &color : colors.mostUsed)
            found += std::ranges::count_if(used, [&](const RgbColor &one) { return isSame(one, color); });
        return found >= pairs;
    });
}

static Look lookForTags(const QStringList &reference, qsizetype matches)
{
    return [=](WalkedPicture &picture) {
        const ItemDetails details = picture.item().details();
        const QString known = details.text(ItemDetail::AutomaticTags);
        PictureFacts facts;
        // The flag marks photos that were already examined, so those without tags aren't examined
        // each time.
        if (known.isEmpty() && !(details.number(ItemDetail::MoreFlags) & Seen::LookedForTags))
            facts = tagsOfActiveEngine(picture.image());
        const auto isShared = [&](const PictureLabel &tag) { return reference.contains(tag.name); };
        // New tags take precedence; otherwise the stored text is compared.
        return facts.asNews(
            std::ranges::count_if(Seen::tagsIn(facts.tags.value_or(known)), isShared) >= matches);
    };
}

std::optional<PictureTask> SimilarPhotos::task() const
{
    if (kind == Colors)
        return PictureTask{lookForColors(*this)};
    if (kind == Tags) {
        constexpr int surest = 10;
        const QStringList tags =
            QSRSceneDetectorEngine::sharedController().topTagNamesForImage(reference, surest);
        // Without tags, the required number of matches below would be 0 and every photo would be a
        // hit.
        if (tags.isEmpty())
            return {};
        // If three matches are wanted but the reference has two tags, two are enough.
        return PictureTask{lookForTags(tags, qMin<qsizetype>(tagMatches, tags.size()))};
    }
    if (const std::optional<FeaturePrint> print = FeaturePrint::of(reference))
        return PictureTask{lookForContent(KVImageComparisonVision(*print), factor)};
    // Used when no print can be made of the reference. The same factor now limits the number of
    // differing points, so 700 allows up to 699 of them.
    return PictureTask{
        [gray = KVImageComparison::comparisonForImage(reference), factor = factor](WalkedPicture &picture) {
            const QImage &image = picture.image();
            // A null image would be compared as all black and could match a dark reference.
            return PictureNews{.isHit = !image.isNull()
                    && gray.sameImage(KVImageComparison::comparisonForImage(image), factor)};
        }};
}

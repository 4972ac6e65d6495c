#include "catalog/versions/scanmatches.h"

#include "catalog/versions/foldermatches.h"
#include "core/base/parallel.h"
#include "core/formats/graypicture.h"
#include "core/formats/imagedata.h"
#include "core/formats/picturelikeness.h"

// Leaves out those without a thumbnail.
static std::vector<SmallCopy> read(std::vector<ComparedItem> &items)
{
    std::vector<SmallCopy> scans(items.size());
    std::vector<QByteArray> thumbnails;
    for (const ComparedItem &item : items)
        thumbnails.push_back(item.picture());
    runForEach(items.size(), [&](size_t i) {
        scans[i] = {imageFromData(thumbnails[i], FineGrayPicture::longestSide), items[i].shot().size};
    });
    for (size_t i = scans.size(); i-- > 0;) {
        if (scans[i].picture.isNull() || scans[i].size.isEmpty()) {
            scans.erase(scans.begin() + qptrdiff(i));
            items.erase(items.begin() + qptrdiff(i));
        }
    }
    return scans;
}

ScanMatches::ScanMatches(
    std::vector<ComparedItem> before, std::vector<ComparedItem> now, FolderMatches &places)
{
    if (before.empty() || now.empty() || before.size() > most || now.size() > most)
        return;
    const std::vector<SmallCopy> former = read(before), current = read(now);
    std::vector<ComparedItem> formerPlaces;
    for (const ComparedItem &scan : now)
        formerPlaces.push_back(places.inItsPlace(scan));
    // In its folder, the whole scan may also have been resized, unless its name is new: then it's a smaller
    // copy.
    const std::vector<double> found = likenesses(former, current, [&](size_t i, size_t other) {
        return formerPlaces[other] && formerPlaces[other]->parent == before[i]->parent;
    });
    std::vector<Pair> pairs;
    for (size_t at = 0; at < found.size(); ++at)
        pairs.push_back({before[at % before.size()], now[at / before.size()], found[at]});
    // A PNG never becomes a JPEG, and a copy says nothing about the scan that is still in its place.
    std::erase_if(pairs, [&](const auto &pair) {
        return !pair.before.shot().hasKindOf(pair.now.shot())
            || (places.inItsPlace(pair.before) && !places.inItsPlace(pair.now)
                && pair.before->size() == pair.now->size() && showTheSame(pair.before, pair.now));
    });
    m_rivals = rivalsIn(pairs);
    std::erase_if(pairs, [](const Pair &pair) { return pair.likeness <= leastLikeness; });
    // The most alike go first. After that, a new page can't replace an old one that is still in its place.
    do {
        const Rivals rivals = rivalsIn(pairs);
        const bool isFirst = m_partners.empty();
        for (const auto &[before, now, likeness] : pairs) {
            const ComparedItem inPlace = places.inItsPlace(before);
            const bool isFree = !inPlace || inPlace == now || m_partners.contains(inPlace);
            if (rivals[before].isClearly(now) && rivals[now].isClearly(before) && (isFirst || isFree))
                m_partners.insert({{before, now}, {now, before}});
        }
    } while (std::erase_if(pairs, [this](const Pair &pair) {
        return m_partners.contains(pair.before) || m_partners.contains(pair.now);
    }));
}

ScanMatches::Rivals ScanMatches::rivalsIn(const std::vector<Pair> &pairs)
{
    Rivals rivals;
    for (const auto &[before, now, likeness] : pairs) {
        for (const auto &[scan, other] : {std::pair(before, now), std::pair(now, before)}) {
            Rival &best = rivals[scan];
            best = likeness > best.likeness ? Rival{other, likeness, best.likeness}
                                            : Rival{best.scan, best.likeness, std::max(best.next, likeness)};
        }
    }
    return rivals;
}

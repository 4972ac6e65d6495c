#include "catalog/versions/scanmatches.h"

#include "catalog/versions/foldermatches.h"
#include "core/base/parallel.h"
#include "core/formats/graypicture.h"
#include "core/formats/imagedata.h"

#include <QTransform>

namespace {
struct Scan {
    ComparedItem item, inPlace;
    QByteArray thumbnail;
    QImage picture = {};
    QSize size = {0, 0}; // of the file, in pixels
    int side = 0; // the longest one
};

std::vector<Scan> read(const std::vector<ComparedItem> &items, FolderMatches &places)
{
    std::vector<Scan> scans;
    for (const ComparedItem &item : items)
        scans.push_back({item, places.inItsPlace(item), item.picture()});
    runForEach(scans.size(), [&](size_t i) {
        scans[i].picture = imageFromData(scans[i].thumbnail, GrayPicture::longestSide);
        scans[i].size = scans[i].item.shot().size;
        scans[i].side = std::max(scans[i].size.width(), scans[i].size.height());
    });
    std::erase_if(scans, [](const Scan &scan) { return scan.picture.isNull() || scan.size.isEmpty(); });
    return scans;
}
}

// A scan and its parts are reduced by the same factor. Those of similar size share one, which saves time. In
// its folder, the whole scan may also have been resized, unless its name is new: then it's a smaller copy.
ScanMatches::ScanMatches(
    const std::vector<ComparedItem> &before, const std::vector<ComparedItem> &now, FolderMatches &places)
{
    if (before.empty() || now.empty() || before.size() > most || now.size() > most)
        return;
    const std::vector<Scan> former = read(before, places), current = read(now, places);
    const int largest = former.empty() ? 0 : std::ranges::max_element(former, {}, &Scan::side)->side;
    std::vector<GrayPicture> wholes(former.size());
    std::vector<double> reductions(former.size());
    runForEach(former.size(), [&](size_t i) {
        const unsigned timesSmaller = std::bit_floor(unsigned(largest / former[i].side));
        reductions[i] = double(largest) / timesSmaller / GrayPicture::longestSide;
        wholes[i] = GrayPicture(former[i].picture, (QSizeF(former[i].size) / reductions[i]).toSize());
    });
    std::vector<Pair> pairs(current.size() * former.size());
    runForEach(current.size(), [&](size_t i) {
        for (const int angle : {0, 90, 180, 270}) {
            const QImage turned = current[i].picture.transformed(QTransform().rotate(angle));
            const QSizeF size = angle % 180 ? current[i].size.transposed() : current[i].size;
            std::map<std::pair<int, int>, GrayPicture> pictures; // by their size
            for (size_t other = 0; other < wholes.size(); ++other) {
                const QSize part = (size / reductions[other]).toSize(),
                            whole = size.scaled(wholes[other].size(), Qt::KeepAspectRatio).toSize();
                const bool isPart = part == whole || !current[i].inPlace
                    || current[i].inPlace->parent != former[other].item->parent;
                for (const QSize &possible : isPart ? std::vector{part} : std::vector{part, whole}) {
                    GrayPicture &picture = pictures[{possible.width(), possible.height()}];
                    if (picture.size().isEmpty())
                        picture = GrayPicture(turned, possible);
                    Pair &pair = pairs[i * wholes.size() + other];
                    pair = {former[other].item, current[i].item,
                        std::max({pair.likeness, picture.likenessIn(wholes[other]),
                            wholes[other].likenessIn(picture)})};
                }
            }
        }
    });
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

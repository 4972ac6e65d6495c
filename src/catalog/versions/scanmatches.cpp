#include "catalog/versions/scanmatches.h"

#include "catalog/versions/foldermatches.h"
#include "core/base/parallel.h"
#include "core/formats/graypicture.h"
#include "core/formats/imagedata.h"

#include <QTransform>

namespace {
struct Scan {
    ComparedItem item;
    QByteArray thumbnail;
    QImage picture = {};
    QSize size = {0, 0}; // of the file, in pixels
    int side = 0; // the longest one
};

std::vector<Scan> read(const std::vector<ComparedItem> &items)
{
    std::vector<Scan> scans;
    for (const ComparedItem &item : items)
        scans.push_back({item, item.picture()});
    runForEach(scans.size(), [&](size_t i) {
        scans[i].picture = imageFromData(scans[i].thumbnail, 2 * GrayPicture::longestSide);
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
    const std::vector<Scan> former = read(before), current = read(now);
    const int largest = former.empty() ? 0 : std::ranges::max_element(former, {}, &Scan::side)->side;
    std::vector<GrayPicture> wholes(former.size());
    std::vector<double> reductions(former.size());
    std::vector<ComparedItem> inPlace; // of the new ones
    for (const Scan &scan : current)
        inPlace.push_back(places.inItsPlace(scan.item));
    runForEach(former.size(), [&](size_t i) {
        const unsigned timesSmaller = std::bit_floor(unsigned(largest / former[i].side));
        reductions[i] = double(largest) / timesSmaller / GrayPicture::longestSide;
        wholes[i] = GrayPicture(former[i].picture, (QSizeF(former[i].size) / reductions[i]).toSize());
    });
    const auto extraWidth = [](const QSize &size) { return size.width() - size.height(); };
    std::vector<std::vector<double>> likeness(current.size(), std::vector<double>(former.size()));
    runForEach(current.size(), [&](size_t i) {
        for (const int angle : {0, 90, 180, 270}) {
            const QImage turned = current[i].picture.transformed(QTransform().rotate(angle));
            const QSizeF size = angle % 180 ? current[i].size.transposed() : current[i].size;
            std::map<std::pair<int, int>, GrayPicture> pictures; // by their size
            for (size_t other = 0; other < wholes.size(); ++other) {
                const QSize part = (size / reductions[other]).toSize(),
                            whole = size.scaled(wholes[other].size(), Qt::KeepAspectRatio).toSize();
                const bool isPart = part == whole || extraWidth(part) * extraWidth(wholes[other].size()) < 0
                    || !inPlace[i] || inPlace[i]->parent != former[other].item->parent;
                for (const QSize &possible : isPart ? std::vector{part} : std::vector{part, whole}) {
                    GrayPicture &picture = pictures[{possible.width(), possible.height()}];
                    if (picture.size().isEmpty())
                        picture = GrayPicture(turned, possible);
                    likeness[i][other] = std::max({likeness[i][other], picture.likenessIn(wholes[other]),
                        wholes[other].likenessIn(picture)});
                }
            }
        }
    });
    for (size_t i = 0; i < current.size(); ++i) {
        for (size_t other = 0; other < former.size(); ++other) {
            compare(current[i].item, former[other].item, likeness[i][other]);
            compare(former[other].item, current[i].item, likeness[i][other]);
        }
    }
}

void ScanMatches::compare(const ComparedItem &scan, const ComparedItem &other, double likeness)
{
    if (!scan.shot().hasKindOf(other.shot())) // a PNG never becomes a JPEG
        return;
    Rival &best = m_rivals[scan];
    if (likeness > best.likeness)
        best = {other, likeness, best.likeness};
    else
        best.next = std::max(best.next, likeness);
}

ComparedItem ScanMatches::mostLike(const ComparedItem &scan) const
{
    constexpr double leastLead = 0.01;
    const Rival best = m_rivals.value(scan);
    return best.likeness - best.next > leastLead ? best.scan : ComparedItem();
}

bool ScanMatches::areSurelySame(const ComparedItem &scan, const ComparedItem &other) const
{
    constexpr double sameScan = 0.98;
    const Rival best = m_rivals.value(scan);
    return best.scan == other && best.likeness > sameScan;
}

ComparedItem ScanMatches::partnerOf(const ComparedItem &scan) const
{
    constexpr double leastLikeness = 0.8;
    const ComparedItem found = mostLike(scan);
    return m_rivals.value(scan).likeness > leastLikeness && mostLike(found) == scan ? found : ComparedItem();
}

#pragma once

#include "catalog/versions/comparedversion.h"

class FolderMatches;

// Tells which scan is which after people have cropped, resized, straightened, turned or brightened them.
// Pages of text look so much alike that no fixed limit could tell whether two are the same. But the two that
// are most alike nearly always are.
class ScanMatches {
public:
    static constexpr size_t most = 500; // comparing so many takes about a second
    ScanMatches(
        const std::vector<ComparedItem> &before, const std::vector<ComparedItem> &now, FolderMatches &places);

    // The one that looks like the same scan, unless that isn't clear.
    ComparedItem partnerOf(const ComparedItem &scan) const { return m_partners.value(scan); }
    bool contain(const ComparedItem &scan) const { return m_rivals.contains(scan); }
    // Whether they are so much alike that they can't be different pages of a text.
    bool areSurelySame(const ComparedItem &scan, const ComparedItem &other) const
    {
        const Rival best = m_rivals.value(scan);
        return best.scan == other && best.likeness > sameScan;
    }

private:
    static constexpr double sameScan = 0.98, leastLikeness = 0.8, leastLead = 0.01;
    struct Pair {
        ComparedItem before, now;
        double likeness = 0;
    };
    struct Rival {
        ComparedItem scan;
        double likeness = 0, next = 0; // how much the second one is like it
        bool isClearly(const ComparedItem &one) const { return scan == one && likeness - next > leastLead; }
    };
    using Rivals = QHash<ComparedItem, Rival>;
    static Rivals rivalsIn(const std::vector<Pair> &pairs);

    Rivals m_rivals;
    QHash<ComparedItem, ComparedItem> m_partners;
};

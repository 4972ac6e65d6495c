#pragma once

#include "catalog/versions/comparedversion.h"

class FolderMatches;

// Tells which scan is which after people have cropped, resized, straightened, turned or brightened them.
// Pages of text look too much alike for a fixed limit, but the two most alike are nearly always the same.
class ScanMatches {
public:
    static constexpr size_t most = 500; // comparing so many takes one or two seconds
    ScanMatches(std::vector<ComparedItem> before, std::vector<ComparedItem> now, FolderMatches &places);

    // The one that is most like it, if that's clear.
    ComparedItem partnerOf(const ComparedItem &scan) const { return m_partners.value(scan); }
    bool contain(const ComparedItem &scan) const { return m_rivals.contains(scan); }
    // Whether they are so much alike that they can't be different pages of a text.
    bool areSurelySame(const ComparedItem &scan, const ComparedItem &other) const
    {
        return m_rivals.value(scan).scan == other && m_rivals.value(scan).likeness > sameScan;
    }

private:
    static constexpr double sameScan = 0.97, leastLikeness = 0.82, leastLead = 0.01;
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

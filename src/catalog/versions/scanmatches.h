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

    ComparedItem mostLike(const ComparedItem &scan) const; // none if that isn't clear
    // The same, but only if it looks like the same scan and isn't more like another one.
    ComparedItem partnerOf(const ComparedItem &scan) const;
    bool contain(const ComparedItem &scan) const { return m_rivals.contains(scan); }
    // Whether they are so much alike that they can't be different pages of a text.
    bool areSurelySame(const ComparedItem &scan, const ComparedItem &other) const;

private:
    struct Rival {
        ComparedItem scan;
        double likeness = 0, next = 0; // how much the second one is like it
    };
    void compare(const ComparedItem &scan, const ComparedItem &other, double likeness);

    QHash<ComparedItem, Rival> m_rivals;
};

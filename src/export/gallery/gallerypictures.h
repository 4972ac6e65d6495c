#pragma once

#include <QImage>
#include <functional>

class VextalItem;

// Provides one item's picture in several sizes. Can be used on any thread, but may wait for Glintwick.
class GalleryPictures {
public:
    struct Original {
        std::function<QString()> path; // called only if needed; returns null if the original is unavailable
        std::function<bool()> isWanted;
    };

    // Uses the picture stored in the catalog if it is large enough. Otherwise decodes the original, once.
    GalleryPictures(const VextalItem &item, int largestSide, const Original &original);

    QImage ofSize(int longestSide) const; // enlarges smaller pictures
    // True if a photo is away or can't be decoded, so the smaller picture in the catalog is used instead.
    bool isOriginalUnreadable() const { return m_isOriginalUnreadable; }
    bool isOriginalCutOff() const { return m_isOriginalCutOff; }

private:
    QImage m_stored, m_original;
    QString m_icon; // used if the item has no picture at all
    bool m_isOriginalUnreadable = false, m_isOriginalCutOff = false;
};

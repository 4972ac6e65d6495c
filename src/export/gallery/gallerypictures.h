#pragma once

#include <QImage>
#include <functional>

class VextalItem;

// The pictures of one item in several sizes. Any thread; it may wait for Glintwick.
class GalleryPictures {
public:
    struct Original {
        std::function<QString()> path; // asked only when it is needed; null: out of reach
        std::function<bool()> isWanted;
    };

    // What the catalogue keeps serves as long as it is large enough; else the original is decoded, once.
    GalleryPictures(const VextalItem &item, int largestSide, const Original &original);

    QImage ofSize(int longestSide) const; // smaller ones are enlarged
    // The original is there and has no picture that can be read, so the one of the catalogue stands in.
    bool isOriginalUnreadable() const { return m_isOriginalUnreadable; }

private:
    QImage m_stored, m_original;
    QString m_icon; // of an item that has no picture at all
    bool m_isOriginalUnreadable = false;
};

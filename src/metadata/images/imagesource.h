#pragma once

#include "metadata/images/imagedecoder.h"
#include "metadata/tags/phototags.h"

// A picture file of any kind that the program can decode: what it says about itself, and small pictures of
// it.
class ImageSource {
public:
    // Null when nothing can read the file. Its suffix counts only where its first bytes leave it open.
    static std::unique_ptr<ImageSource> open(const QString &path);
    static std::unique_ptr<ImageSource> open(const QByteArray &file, const QString &name = {});

    // With what exiftool knows, and the largest preview it finds: for formats and damaged
    // files that nothing else reads.
    static std::unique_ptr<ImageSource> openWithTool(const QString &path);

    const PhotoTags &tags() const { return m_tags; }
    // Of the picture as people see it, so the orientation is always 1. The size is empty when nothing tells
    // it.
    const ImageFacts &facts() const { return m_facts; }
    void complete(exifDataRecord &exif) const; // with what only the decoder knows of the camera

    // Upright, with the longer side at most that long; null when it cannot be decoded. An embedded picture is
    // taken only when it shows the same and is large enough, so the results look alike.
    enum Part { EmbeddedOrFull, Full };
    QImage thumbnail(int longestSide, Part part);
    QImage embedded(int longestSide); // whatever there is of the right shape

private:
    ImageSource(DecoderRef decoder, PhotoTags tags);
    static std::unique_ptr<ImageSource> open(const ImageFile &file, const QString &name, PhotoTags tags);
    bool hasShapeOfAll(const QImage &image) const;

    const DecoderRef m_decoder; // null: only tags
    const PhotoTags m_tags;
    int m_orientation = 1;
    ImageFacts m_facts;
};

QImage turnedUpright(const QImage &image, int orientation);

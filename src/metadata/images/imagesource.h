#pragma once

#include "metadata/images/imagedecoder.h"
#include "metadata/tags/phototags.h"

// A picture file in any format that the program can decode: its metadata and small versions of the picture.
class ImageSource {
public:
    // Null if no decoder can read the file. The suffix matters only if the first bytes don't tell the format.
    static std::unique_ptr<ImageSource> open(const QString &path);
    static std::unique_ptr<ImageSource> open(const QByteArray &file, const QString &name = {});

    // Uses exiftool for the tags and takes the largest preview that it finds: for formats and damaged files
    // that nothing else can read.
    static std::unique_ptr<ImageSource> openWithTool(const QString &path);

    const PhotoTags &tags() const { return m_tags; }
    // Describes the picture as people see it, so the orientation is always 1. The size is empty if it is
    // unknown.
    const ImageFacts &facts() const { return m_facts; }
    bool isCutOff() const { return m_decoder && m_decoder->isCutOff(); } // part of the picture is missing
    void complete(exifDataRecord &exif) const; // adds camera data that only the decoder can read

    // Returns an upright picture whose longer side is at most `longestSide`, or null if it cannot be decoded.
    // An embedded picture is used only if it has the same shape and is large enough, so both ways look alike.
    enum Part { EmbeddedOrFull, Full };
    QImage thumbnail(int longestSide, Part part);
    QImage embedded(int longestSide); // the embedded picture, however small, if it has the right shape

private:
    ImageSource(DecoderRef decoder, PhotoTags tags);
    static std::unique_ptr<ImageSource> open(const ImageFile &file, const QString &name, PhotoTags tags);
    bool hasShapeOfAll(const QImage &image) const;

    const DecoderRef m_decoder; // null if only the tags could be read
    const PhotoTags m_tags;
    int m_orientation = 1;
    ImageFacts m_facts;
};

QImage turnedUpright(const QImage &image, int orientation);

#include "metadata/images/cutoffjpeg.h"

#include "metadata/images/jpegreader.h"

#include <vector>

// This is much faster than decoding the picture, and nearly all photos have the marker.
static bool hasEndMarker(QByteArrayView jpeg)
{
    constexpr quint8 firstRestart = 0xD0, lastRestart = 0xD7, endMarker = 0xD9, fill = 0xFF;
    for (qsizetype at = 2; (at = jpeg.indexOf('\xFF', at)) >= 0 && at + 3 < jpeg.size();) {
        const auto marker = quint8(jpeg[at + 1]);
        if (marker == endMarker)
            return true;
        const bool isInPicture = marker == 0 || (marker >= firstRestart && marker <= lastRestart);
        at += marker == fill ? 1 : isInPicture ? 2 : 2 + (quint8(jpeg[at + 2]) << 8 | quint8(jpeg[at + 3]));
    }
    return jpeg.endsWith("\xFF\xD9");
}

static bool lacksRows(QByteArrayView jpeg)
{
    JpegReader reader;
    jpeg_decompress_struct &info = reader.info;
    std::vector<JSAMPLE> line;
    const bool hasBegun = reader.tryTo([&] {
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, reinterpret_cast<const uchar *>(jpeg.data()), ulong(jpeg.size()));
        jpeg_read_header(&info, true);
        info.scale_denom = 8;
        jpeg_start_decompress(&info);
    });
    if (!hasBegun)
        return false; // there is no picture at all
    line.resize(size_t(info.output_width) * size_t(info.output_components));
    const bool isDecoded = reader.tryTo([&] {
        for (JSAMPROW row = line.data(); info.output_scanline < info.output_height;)
            jpeg_read_scanlines(&info, &row, 1);
    });
    return !isDecoded || reader.lacksData;
}

bool isCutOffJpeg(const QByteArray &file)
{
    if (hasEndMarker(file))
        return false;
    // After an interrupted copy, the missing part can be zeros, which would be decoded as gray.
    QByteArrayView jpeg = file;
    while (jpeg.endsWith('\0'))
        jpeg.chop(1);
    if (jpeg.endsWith('\xFF')) // the zero belongs to it
        jpeg = QByteArrayView(file).first(std::min(jpeg.size() + 1, file.size()));
    return lacksRows(jpeg);
}

/*
 * Packs bytes as a zlib stream, and unpacks zlib or gzip data in portions until the stream ends,
 * an error occurs or the limit is exceeded.
 */
#include "core/formats/zlibdata.h"

#include <zlib.h>

static constexpr qsizetype qtLengthSize = 4; // Qt adds the length before the data

QByteArray zlibPacked(const QByteArray &data)
{
    return qCompress(data).sliced(qtLengthSize);
}

QByteArray zlibUnpacked(QByteArrayView packed, qsizetype limit)
{
    constexpr qsizetype portion = 1 << 16;
    // Adding 32 makes zlib recognize either header by itself.
    constexpr int zlibOrGzip = MAX_WBITS + 32;
    z_stream stream = {};
    if (inflateInit2(&stream, zlibOrGzip) != Z_OK)
        return {};
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.data()));
    stream.avail_in = uInt(packed.size());
    // Not null, so that packed empty data differs from a failure.
    QByteArray data("");
    int result = Z_OK;
    // With a limit of 100,000, the loop ends at the latest after two full portions, with 131,072
    // bytes. Incomplete input ends it with an error from inflate().
    while (result == Z_OK && data.size() <= limit) {
        const qsizetype done = data.size();
        data.resize(done + portion);
        stream.next_out = reinterpret_cast<Bytef *>(data.data() + done);
        stream.avail_out = uInt(portion);
        result = inflate(&stream, Z_NO_FLUSH);
        data.truncate(done + portion - stream.avail_out);
    }
    inflateEnd(&stream);
    return result == Z_STREAM_END && data.size() <= limit ? data : QByteArray();
}

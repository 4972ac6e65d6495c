#include "catalog/versions/thumbnails.h"

#include "catalog/contents/itemvalues.h"
#include "core/base/runloop.h"
#include "core/files/checksum.h"
#include "core/files/fileengine.h"
#include "platform/files/hangingservers.h"

#include <QElapsedTimer>

namespace {
class CatalogFile {
public:
    CatalogFile(const QString &path, const platform::FileId &expected)
        : m_path(fileSystemPath(path))
    {
        if (path.isNull() || feOpenExistingFilePath(path, &m_file, false))
            return;
        platform::FileId found;
        m_hasBlocks = !platform::fileId(m_file, &found) && found.sameFile(expected);
    }
    ~CatalogFile()
    {
        if (m_file >= 0)
            feCloseFile(m_file);
    }
    CatalogFile(const CatalogFile &) = delete;

    QByteArray read(const BLOBReaderRef::Entry &block)
    {
        if (!m_hasBlocks || !block.length || !mayRead())
            return {};
        QElapsedTimer time;
        time.start();
        QByteArray bytes(block.length, Qt::Uninitialized);
        quint64 done = 0;
        const int error = feReadFromFile(m_file, block.offset, block.length, bytes.data(), &done);
        m_nanoseconds += time.nsecsElapsed();
        return !error && done == block.length ? bytes : QByteArray();
    }

private:
    // Albums and Undo compare versions on the main thread, which must not wait for a server that hangs, nor
    // for thousands of thumbnails from a slow one.
    bool mayRead()
    {
        constexpr qint64 longest = 500'000'000;
        m_givesUp =
            m_givesUp || !platform::mayAskFor(m_path) || (RunLoop::isMainThread() && m_nanoseconds > longest);
        return !m_givesUp;
    }

    const QByteArray m_path;
    int m_file = -1;
    bool m_hasBlocks = false; // saves never move them within a file
    qint64 m_nanoseconds = 0; // spent reading
    bool m_givesUp = false;
};

quint32 checksumOf(const QByteArray &bytes)
{
    return bytes.isEmpty() ? 0 : crc32withInitialCrc32(bytes);
}
}

Thumbnails storedThumbnails(const ItemData &data, const QString &catalogFile)
{
    const auto find = [data](quint32 item) { return findBlock(data, item, BlockType::Thumbnail); };
    const auto file = std::make_shared<CatalogFile>(catalogFile, data.blocks.file());
    const auto read = [=](quint32 item) { return file->read(find(item)); };
    return {[=](quint32 item) { return quint64(find(item).length); },
        [=](quint32 item) { return checksumOf(read(item)); }, read};
}

Thumbnails thumbnailsIn(const ItemData &data, const BLOBWriterRef &blocks)
{
    const auto size = [&blocks](quint32 item) {
        return blocks.dbBlockStoreGetBlockSize(item, BlockType::Thumbnail);
    };
    const auto owner = [=](quint32 item) { return size(item) ? item : blocksOfItem(data, item); };
    const auto read = [=, &blocks](quint32 item) {
        QByteArray bytes;
        return blocks.dbBlockStoreReadBlock(owner(item), BlockType::Thumbnail, &bytes) ? QByteArray() : bytes;
    };
    return {[=](quint32 item) { return size(owner(item)); },
        [=](quint32 item) { return checksumOf(read(item)); }, read};
}

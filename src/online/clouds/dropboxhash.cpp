#include "online/clouds/dropboxhash.h"

void DropboxHash::add(quint64 position, QByteArrayView bytes)
{
    constexpr quint64 blockSize = 4 << 20;
    if (position == 0) {
        m_whole.reset();
        m_block.reset();
        m_inBlock = 0;
    }
    while (!bytes.isEmpty()) {
        const qsizetype count = qsizetype(std::min<quint64>(blockSize - m_inBlock, bytes.size()));
        m_block.addData(bytes.first(count));
        m_inBlock += count;
        bytes = bytes.sliced(count);
        if (m_inBlock == blockSize)
            endBlock();
    }
}

void DropboxHash::endBlock()
{
    m_whole.addData(m_block.result());
    m_block.reset();
    m_inBlock = 0;
}

QByteArray DropboxHash::result()
{
    if (m_inBlock > 0)
        endBlock();
    return m_whole.result().toHex();
}

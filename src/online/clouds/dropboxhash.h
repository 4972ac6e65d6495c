#pragma once

#include <QCryptographicHash>

// Calculates the checksum that Dropbox calls "content_hash": the SHA-256 of the SHA-256 sums of all blocks.
class DropboxHash {
public:
    void add(quint64 position, QByteArrayView bytes); // add bytes in order; position 0 starts over
    QByteArray result(); // 64 lowercase hexadecimal digits; call this after adding everything

private:
    void endBlock();

    QCryptographicHash m_whole{QCryptographicHash::Sha256};
    QCryptographicHash m_block{QCryptographicHash::Sha256};
    quint64 m_inBlock = 0;
};

#pragma once

#include <QCryptographicHash>

// By what Dropbox knows a content ("content_hash"): the SHA-256 of those of its blocks.
class DropboxHash {
public:
    void add(quint64 position, QByteArrayView bytes); // one after the other; 0: from the beginning again
    QByteArray result(); // 64 small hexadecimal digits, once all has come

private:
    void endBlock();

    QCryptographicHash m_whole{QCryptographicHash::Sha256};
    QCryptographicHash m_block{QCryptographicHash::Sha256};
    quint64 m_inBlock = 0;
};

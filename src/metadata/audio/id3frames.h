#pragma once

#include "metadata/audio/songtags.h"

// Puts what the frames of one ID3 tag of version 2 say into a song's tags.
class Id3Frames {
public:
    Id3Frames(int version, mp3TagsData &tags);

    bool wants(QByteArrayView id) const;
    void read(QByteArrayView id, QByteArrayView data);
    void finish();

private:
    const int m_version;
    const bool m_readsUserTexts;
    mp3TagsData &m_tags;
    QString m_comments;
};

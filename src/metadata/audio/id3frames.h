#pragma once

#include "metadata/audio/songtags.h"

// Copies the contents of an ID3v2 tag's frames into a song's tags.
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

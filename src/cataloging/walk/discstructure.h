#pragma once

#include "cataloging/update/foundfolder.h"

// Recognizes video discs and music players by their top folders, and finds the cover of a Blu-ray disc: the
// first JPEG in a folder in BDMV/META.
class DiscStructure {
public:
    // Call this for all folders, in the order of the walk. `isAtTop` means the top folder of a whole volume.
    void meetFolder(const FoundEntry &folder, bool isAtTop, quint32 level);
    void meetFile(const FoundEntry &file, const FoundFolder &folder)
    {
        if (m_state == State::InPictures)
            offerCover(file, folder);
    }

    void describe(dbmemCatBlock &block) const;
    QString cover() const { return m_cover; } // the path of the cover; null if there is none

private:
    enum class State { Outside, InDisc, InMeta, InPictures };
    void offerCover(const FoundEntry &file, const FoundFolder &folder);

    State m_state = State::Outside;
    quint32 m_metaLevel = 0;
    std::optional<quint32> m_mediaType, m_fileSystem;
    QString m_cover;
};

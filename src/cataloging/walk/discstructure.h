#pragma once

#include "cataloging/update/foundfolder.h"

// Knows film discs and music players by the folders at the top of their volume, and finds the cover of a
// Blu-ray disc: the first JPEG in a folder in BDMV/META.
class DiscStructure {
public:
    // For all folders in the order of the walk. `isAtTop`: of a whole volume.
    void meetFolder(const FoundEntry &folder, bool isAtTop, quint32 level);
    void meetFile(const FoundEntry &file, const FoundFolder &folder)
    {
        if (m_state == State::InPictures)
            offerCover(file, folder);
    }

    void describe(dbmemCatBlock &block) const;
    QString cover() const { return m_cover; } // its path; null: none

private:
    enum class State { Outside, InDisc, InMeta, InPictures };
    void offerCover(const FoundEntry &file, const FoundFolder &folder);

    State m_state = State::Outside;
    quint32 m_metaLevel = 0;
    std::optional<quint32> m_mediaType, m_fileSystem;
    QString m_cover;
};

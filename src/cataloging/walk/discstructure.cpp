#include "cataloging/walk/discstructure.h"

#include "cataloging/walk/entryrecords.h"
#include "core/files/fileengine.h"

// The codes that catalogs store.
static constexpr quint32 videoDvd = 8, musicPlayer = 12, bluRay = 19;
static constexpr quint32 udf = 10;

void DiscStructure::meetFolder(const FoundEntry &folder, bool isAtTop, quint32 level)
{
    if (m_state == State::InDisc && folder.name == "META") {
        m_state = State::InMeta;
        m_metaLevel = level;
        m_mediaType = bluRay;
    } else if (m_state == State::InMeta && level == m_metaLevel + 1) {
        m_state = State::InPictures;
    } else if (m_state != State::Outside && level < m_metaLevel) {
        m_state = State::Outside;
    }
    if (!isAtTop)
        return;
    if (m_state == State::Outside && !folder.wasHidden && folder.name == "BDMV")
        m_state = State::InDisc;
    if (folder.wasHidden && folder.name == musicPlayerFolder)
        m_mediaType = musicPlayer;
    if (folder.name == "VIDEO_TS") {
        m_mediaType = videoDvd;
        m_fileSystem = udf;
    }
}

void DiscStructure::offerCover(const FoundEntry &file, const FoundFolder &folder)
{
    if (!m_cover.isNull() || !(file.name.endsWith(".jpg") || file.name.endsWith(".JPG")))
        return;
    m_cover = fileNameText(folder.pathOf(file.name));
    m_state = State::Outside;
}

void DiscStructure::describe(dbmemCatBlock &block) const
{
    block.mVolumeType = m_mediaType.value_or(block.mVolumeType);
    block.mFSType = m_fileSystem.value_or(block.mFSType);
}

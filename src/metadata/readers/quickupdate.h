#pragma once

#include "metadata/readers/mediareader.h"

// All that a catalogue has of an item beyond its names, comment and version.
ReaderResult storedFindings(const ItemData &data, quint32 item);
bool hasStoredFindings(const ItemData &data, const ItemRecord &item); // quick enough for millions

// Among the details of an item that the next update reads again.
constexpr quint16 mustBeReadAgain = 0x7001; // far from the tags that others use
// Its thumbnail had no place in the catalog when its file was read outside of an update.
constexpr QByteArrayView thumbnailIsMissing = "1";
// Glintwick failed on the file after a change, so what the catalog has is from before.
constexpr QByteArrayView findingsAreOld = "2";

// The one place that decides what an update keeps: an unchanged file keeps all its fields and blocks,
// whichever reader once made them, unless people have switched its kind off. It is read again only for what
// it lacks, and when thumbnails are made anew. A file whose sidecar has changed is no unchanged file.
class QuickUpdate {
public:
    // With the readers that know the file by its name or type.
    QuickUpdate(const FileReading &reading, const std::vector<const MediaReader *> &readers);

    const ReaderResult &known() const { return m_known; } // nothing of a new or changed file
    // Whether the file need not be opened for this reader.
    bool spares(const MediaReader &reader) const;
    bool sparesSniffing() const;
    void willBeRead(const MediaReader &reader);
    // Joins what is known with what the readers have found this time. When Glintwick failed on a file that
    // has changed, what was known before the change stays until the next update.
    void catalogingQuickUpdate(ReaderResult &found, bool helperFailed);
    bool isOfChangedFile() const { return m_beforeChange.has_value(); }

private:
    void keepWhatPeopleWrote(const std::vector<const MediaReader *> &readers, const ReaderResult &known);

    const ReaderSettings &m_wanted;
    ReaderResult m_known;
    std::optional<ReaderResult> m_beforeChange;
    bool m_isUnchanged = false;
    // The catalogue has no size by which a change deep inside would show, so such a package is always read.
    bool m_wasFolder = false;
    bool m_mustBeRead = false; // whatever is known
    bool m_isMadeAnew = false; // what was read this time comes first
};

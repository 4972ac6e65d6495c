#pragma once

#include "catalog/contents/readagain.h"
#include "metadata/readers/mediareader.h"

// Everything that a catalog has about an item except its names, comment and version.
ReaderResult storedFindings(const ItemData &data, quint32 item);
ReaderResult findingsAmong(const ItemValues &values); // the same without the thumbnail and preview
bool hasStoredFindings(const ItemData &data, const ItemRecord &item); // fast enough for millions of items

// Decides what an update keeps. An unchanged file keeps all its fields and blocks, whichever reader made
// them, unless people have switched off its kind. It is read again only if something is missing, or if
// thumbnails are to be regenerated. A file whose sidecar has changed counts as changed.
class QuickUpdate {
public:
    // `readers` are those that match the file's name or type.
    QuickUpdate(const FileReading &reading, const std::vector<const MediaReader *> &readers);

    const ReaderResult &known() const { return m_known; } // empty for new and changed files
    // Whether this reader can skip the file.
    bool spares(const MediaReader &reader) const;
    bool sparesSniffing() const;
    void willBeRead(const MediaReader &reader);
    // Merges what the catalog already has with what the readers have found now. If Glintwick failed on a
    // changed file, the old metadata stays until the next update.
    void catalogingQuickUpdate(ReaderResult &found, bool helperFailed);
    bool isOfChangedFile() const { return m_beforeChange.has_value(); }

private:
    void merge(ReaderResult &found, bool helperFailed);
    void followTexts(const ReaderResult &read, ReaderResult &found) const;
    void keepWhatPeopleWrote(const std::vector<const MediaReader *> &readers, const ReaderResult &known);

    const ReaderSettings &m_wanted;
    const bool m_wasFromList; // see ReaderContext
    ReaderResult m_known;
    std::optional<ReaderResult> m_beforeChange;
    bool m_isUnchanged = false;
    // The catalog has no size that would show changes deep inside a package, so packages like this are always
    // read.
    bool m_wasFolder = false;
    bool m_mustBeRead = false; // even if its readers miss nothing
    bool m_isMadeAnew = false; // new findings replace old ones
};

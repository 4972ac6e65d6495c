#pragma once

#include "catalog/versions/foldermatches.h"
#include "catalog/versions/scanmatches.h"

#include <QSet>
#include <map>

// Tells which files are most alike. People rename, move and edit files, so none of their values is certain.
// Each value that two files share makes it more likely that they are the same. The most important ones are
// first:
//   - size and dates, which stay the same unless the file was edited,
//   - what survives an edit: picture, capture date, sound, and pages,
//   - name and place. A name also counts if people have only added to it.
class FileMatches {
public:
    // `updated` is when the catalog was updated the time before.
    FileMatches(FolderMatches &folders, TMTime updated);

    // The one file of the other version that is most likely the same. None if several are equally likely.
    ComparedItem closest(const ComparedItem &file);
    // Whether there is none because several files are equally likely.
    bool isUnclear(const ComparedItem &file);
    // Whether the new file is certainly another one, rather than an edited version of the old one.
    bool areDifferent(const ComparedItem &before, const ComparedItem &now);

private:
    struct Pair {
        int likeness;
        ComparedItem before, now;
    };

    std::vector<Pair> rivalsOf(const ComparedItem &file);
    std::vector<ComparedItem> candidates(const ComparedItem &file);
    void removeUnlikely(std::vector<ComparedItem> &files, const ComparedItem &file);
    QList<quint32> editedFiles(ComparedVersion &version, const QByteArray &lastingFact);
    const ScanMatches &scans(ComparedVersion &version);
    bool wereRenumbered(const ComparedItem &before, const ComparedItem &now);
    ComparedItem editedScan(const ComparedItem &scan);
    bool isSamePage(const ComparedItem &scan, const ComparedItem &edited);
    bool isOtherScan(const ComparedItem &before, const ComparedItem &now);
    int likeness(const ComparedItem &before, const ComparedItem &now);
    bool mayBeFiledAway(const ComparedItem &before, const ComparedItem &now);
    bool isShownThere(const ComparedItem &file);
    bool wasTakenLater(const ComparedItem &before, const ComparedItem &now);
    bool isErasedCard(ComparedVersion &before);
    void preferEditedFiles(std::vector<Pair> &pairs);
    void match(std::vector<Pair> pairs);

    FolderMatches &m_folders;
    const TMTime m_updated;
    QHash<ComparedItem, ComparedItem> m_closest; // results for both versions
    QSet<ComparedItem> m_tried; // and if they have no result, they are unclear
    QHash<ComparedItem, bool> m_shownThere;
    std::map<ComparedVersion *, QHash<QByteArray, QList<quint32>>> m_edited; // filled when first needed
    std::optional<ScanMatches> m_scans; // the same
    std::optional<bool> m_isErasedCard; // once somebody has asked
};

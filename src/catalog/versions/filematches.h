#pragma once

#include "catalog/versions/foldermatches.h"

#include <QSet>
#include <map>

// Tells which files are most alike. People rename, move and edit files, so none of their values is certain.
// Each value that two files share makes it more likely that they are the same. The most important ones are
// first:
//   - size and dates, which stay the same unless the file was edited,
//   - capture date and thumbnail, which survive most edits,
//   - name, creation date and place. A name also counts if people have only added to it.
class FileMatches {
public:
    explicit FileMatches(FolderMatches &folders);

    // The one file of the other version that is most likely the same. None if several are equally likely.
    ComparedItem closest(const ComparedItem &file);
    // Whether there is none because several files have the same size and dates.
    bool isUnclear(const ComparedItem &file);

private:
    struct Pair {
        int likeness;
        ComparedItem here, there;
    };

    std::vector<Pair> rivalsOf(const ComparedItem &file);
    std::vector<ComparedItem> candidates(const ComparedItem &file);
    void compareThumbnails(const ComparedItem &file, const std::vector<ComparedItem> &candidates);
    void removeUnlikely(std::vector<ComparedItem> &files, const ComparedItem &file);
    QList<quint32> editedFiles(ComparedVersion &version, const QByteArray &lastingFact);
    // Whether a new or changed file of the other version has the photo's capture date and looks the same.
    bool hasDateThere(const ComparedItem &photo);
    // Photos with this look whose date isn't there, such as those whose dates were corrected.
    QList<quint32> withNewDate(ComparedVersion &version, const QByteArray &look);
    std::vector<ComparedItem> withPictureOf(const ComparedItem &photo);
    int likeness(const ComparedItem &file, const ComparedItem &other);
    bool areDifferent(const ComparedItem &file, const ComparedItem &other);
    bool isShownThere(const ComparedItem &photo);
    static void preferEditedFiles(std::vector<Pair> &pairs);
    void match(std::vector<Pair> pairs);

    FolderMatches &m_folders;
    QHash<ComparedItem, ComparedItem> m_closest; // results for both versions
    QSet<ComparedItem> m_unclear; // all that had a file like them; see isUnclear()
    QHash<ComparedItem, bool> m_shownThere;
    std::map<ComparedVersion *, QHash<QByteArray, QList<quint32>>> m_edited,
        m_withNewDate; // filled when first needed
};

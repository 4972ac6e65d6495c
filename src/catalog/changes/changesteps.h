#pragma once

#include "catalog/changes/replacedvalues.h"
#include "catalog/entries/changecheck.h"

// The steps of changing one item. Only writeFile() waits for the file. `item` must exist longer than this
// object.
class ChangeSteps {
public:
    ChangeSteps(VextalItem &item, const ItemChange &change, ChangeWhere where);

    bool isEmpty() const { return m_change.isEmpty(); }
    bool needsFile() const; // if false, the path may be null
    // The first step: checks whether people may make this change and whether the item supports it. Main
    // thread.
    Result prepare(const QString &path);
    // Any thread. If the same command has already written this file for another item, use takeOver() instead.
    void writeFile();
    const MetadataWritten &written() const { return m_written; }
    void takeOver(const MetadataWritten &written); // call this before writeFile()
    Result store(); // The last step: changes the catalog and posts notifications. Main thread.
    // The albums to which the caller must add the item. Set by store().
    const QStringList &albums() const { return m_albums; }
    const std::optional<ReplacedValues::Values> &replaced() const { return m_replaced; } // set by store()
    // See Notify::UnseenTextsReplaced. Set by store().
    const QStringList &unseenTexts() const { return m_unseenTexts; }

private:
    void leaveOutWhatStays();
    void addLabelName();
    Result refusal() const;
    bool itemTakesIt() const;
    void changeFile();
    Result writeKeptValues();
    Result lookAtFile(bool hasJustChanged);
    void restoreTexts(const QByteArray &iptc);
    void writeTags();
    bool changesPosition() const { return m_change.position || m_change.removesPosition; }
    ReplacedValues::Values valuesBefore() const;
    void takeUnseenTexts(ReplacedValues::Values &replaced);
    void takeChangedCopies();
    Result storeAll();
    Result followFile() const;
    Result storeInCatalog();
    Result storeLabelAndComment() const;
    void announceAll() const;

    VextalItem &m_item;
    ItemChange m_change;
    const ChangeWhere m_where;
    QString m_path;
    CatalogedFile m_cataloged;
    const bool m_onlyIfKnown = OnlyKnownFiles::areWantedFor(m_item);
    // Only the label's name would be written to the file, so a failure doesn't matter.
    bool m_onlyLabelName = false;
    std::optional<ItemChange> m_keptValues; // those that only the catalog has; see leftSidecarsField
    MetadataChange m_removalOfOthers; // for a sidecar that may have values of another file
    bool m_wroteKeptValues = false, m_hadOwnTexts = false; // see FormerLists
    bool m_hasOtherChanges = false, m_isTakenOver = false; // see MetadataWritten and takeOver()
    MetadataWritten m_written;
    bool m_isFromList = false; // the catalog was never updated from its volume
    std::optional<FormerLists> m_listsInFile; // if people expect these, and not the catalog's
    std::optional<QStringList> m_formerTags; // as they were in the file
    std::optional<QString> m_tags; // as they are in the file now
    QStringList m_albums;
    // Empty if nothing has changed or the change can't be undone.
    std::optional<ReplacedValues::Values> m_replaced;
    QStringList m_unseenTexts;
    std::function<Result()> m_storeAgain; // for a rotated picture, whose size and thumbnail have changed
};

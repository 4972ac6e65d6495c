#pragma once

#include "catalog/entries/changecheck.h"
#include "catalog/items/replacedvalues.h"

// A change of one item in its steps, of which only the second waits for the file. The item outlives it.
class ChangeSteps {
public:
    ChangeSteps(VextalItem &item, const ItemChange &change, ChangeWhere where);

    bool isEmpty() const { return m_change.isEmpty(); }
    bool needsFile() const; // else its path may be null
    // First: refuses what people may not change and what the item cannot take. Main thread.
    Result prepare(const QString &path);
    // Any thread. An answer that the same file has given for another item of this command goes in its place.
    void writeFile();
    const MetadataWritten &written() const { return m_written; }
    void takeOver(const MetadataWritten &written); // before writeFile()
    Result store(); // last: the catalog and the announcements. Main thread.
    const std::optional<ReplacedValues::Values> &replaced() const { return m_replaced; } // by store()

private:
    void leaveOutWhatStays();
    void addLabelName();
    Result refusal() const;
    bool itemTakesIt() const;
    void changeFile();
    void writeTags();
    bool changesPosition() const { return m_change.position || m_change.removesPosition; }
    void takeWhatFileKept();
    ReplacedValues::Values valuesBefore() const;
    void takeFormerLists();
    Result storeAll();
    Result followFile() const;
    Result storeInCatalog() const;
    Result storeLabelAndComment() const;
    void announceAll() const;

    VextalItem &m_item;
    ItemChange m_change;
    const ChangeWhere m_where;
    QString m_path;
    CatalogedFile m_cataloged;
    bool m_onlyLabelName = false; // it is written when that can be done, and nobody minds otherwise
    MetadataWritten m_written;
    bool m_isTakenOver = false;
    std::optional<QStringList> m_formerTags; // as the file had them
    std::optional<QString> m_tags; // as the file has them now
    std::optional<ReplacedValues::Values> m_replaced; // none: nothing has changed, or nobody can undo it
    std::function<Result()> m_storeAgain; // of a turned picture, whose size and thumbnail are others now
};

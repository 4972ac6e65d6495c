#pragma once

#include "catalog/entries/changecheck.h"
#include "catalog/items/itemchange.h"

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
    Result store(); // last: the catalogue and the announcements. Main thread.

    bool changesPosition() const { return m_change.position || m_change.removesPosition; }
    std::optional<ExifPosition> formerPosition() const; // before store()

private:
    void leaveOutWhatStays();
    void addLabelName();
    Result refusal() const;
    bool itemTakesIt() const;
    void changeFile();
    void writeTags();
    void takeWhatFileKept();
    Result followFile() const;
    Result storeInCatalog() const;
    Result storeLabelAndComment() const;
    void announceAll() const;

    VextalItem &m_item;
    ItemChange m_change;
    const ChangeWhere m_where;
    QString m_path;
    CatalogedFile m_cataloged;
    bool m_wasAsCataloged = false; // before it was written
    bool m_onlyLabelName = false; // it is written when that can be done, and nobody minds otherwise
    MetadataWritten m_written;
    bool m_isTakenOver = false;
    std::optional<QString> m_tags; // as the file has them now
    std::function<Result()> m_storeAgain; // of a turned picture, whose size and thumbnail are others now
};

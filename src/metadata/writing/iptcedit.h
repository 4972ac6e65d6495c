#pragma once

#include "catalog/records/metadatachange.h"

#include <QByteArray>
#include <QStringList>
#include <vector>

// Edits the old IPTC block of a photo, which may have copies of XMP values. Only the edited values change.
// All others keep their bytes. A text that isn't ASCII needs a block in UTF-8. Most blocks don't declare
// their encoding, but get the declaration if everything in them is valid UTF-8.
//
// Tags are named as in MetadataField::iptcTwin. Edits return false if IPTC can't store a new text, because it
// is too long or the block isn't in UTF-8. The value is then removed, because some programs, such as gThumb,
// would prefer an outdated or incomplete text here to the one in XMP.
//
// A photo may have several different blocks. exiftool can only write the same bytes to all of them, so such
// blocks get no new values. Old values are removed from each block with removals().
class IptcEdit {
public:
    // TIFF measures the block in units of four bytes and fills the last one with zeros.
    explicit IptcEdit(const QByteArray &block, int unit = 1, bool hasOthers = false);

    bool has(const QString &tag) const { return !values(tag).isEmpty(); }
    QStringList values(const QString &tag) const; // as the program's readers show them

    // Empty texts remove the value. Missing tags aren't added.
    bool setTexts(const QString &tag, const QStringList &texts);
    // The same, but the texts take the place of only these former ones, and others stay.
    bool replaceTexts(const QString &tag, const QStringList &former, const QStringList &texts);
    bool changeList(const QString &tag, const ListChange &change);

    bool isEmpty() const; // true if nothing has changed
    QByteArray block() const;
    bool isIn(const QByteArray &written) const; // `written` is the first block of the file after writing
    QStringList removals() const { return m_removals; } // options for exiftool; need "-E"
    static QString digestOf(const QByteArray &block); // the checksum that Photoshop stores with the block

private:
    struct DataSet {
        int number; // record * 256 + data set
        QByteArray bytes; // exactly as in the block
        qsizetype valueStart;

        QByteArrayView value() const { return QByteArrayView(bytes).sliced(valueStart); }
        QString text() const;
    };
    static DataSet dataSet(int number, const QByteArray &value);
    bool makeRoomFor(const QStringList &texts, qsizetype room);
    void removeAll(const QString &tag);
    QByteArray allDataSets() const;
    void sortEntries(int number, const QStringList &order);

    const QByteArray m_original;
    const int m_unit;
    const bool m_hasOthers;
    QStringList m_removals;
    std::vector<DataSet> m_dataSets;
    QByteArray m_rest; // zeros, or what isn't IPTC
};

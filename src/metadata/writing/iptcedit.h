#pragma once

#include "catalog/records/metadatachange.h"

#include <QByteArray>
#include <QStringList>
#include <vector>

// Old IPTC, in which a photo may hold copies of what stands in XMP. Only the edited values change. All others
// keep their bytes, and the block goes on saying how they are encoded, or saying nothing about it.
//
// Tags have the names of MetadataField::iptcTwin. Changes answer false when IPTC can't hold all of the new
// text: it lacks room, or isn't in UTF-8. Then programs must prefer XMP.
//
// A photo may have several blocks that differ. exiftool can only write the same bytes over all of them, so
// they take no new values. Values that people remove leave each of them, by removals().
class IptcEdit {
public:
    // TIFF counts the block in units of four bytes, and fills the last one with zeros.
    explicit IptcEdit(const QByteArray &block, int unit = 1, bool hasOthers = false);

    bool has(const QString &tag) const { return !values(tag).isEmpty(); }
    QStringList values(const QString &tag) const; // as readers show them

    // An empty text removes the value. A tag that isn't there stays out.
    bool setText(const QString &tag, const QString &text);
    bool changeList(const QString &tag, const ListChange &change);

    bool isEmpty() const; // nothing has changed
    QByteArray block() const;
    bool isIn(const QByteArray &written) const; // the first block of the file afterwards
    QStringList removals() const { return m_removals; } // options for exiftool with "-E"
    static QString digestOf(const QByteArray &block); // as Photoshop's programs keep it beside the block

private:
    struct DataSet {
        int number; // record * 256 + data set
        QByteArray bytes; // as they stand in the block
        qsizetype valueStart;

        QByteArrayView value() const { return QByteArrayView(bytes).sliced(valueStart); }
        QString text() const;
    };
    static DataSet dataSet(int number, const QByteArray &value);
    bool canEncode(const QByteArray &utf8) const;
    QByteArray allDataSets() const;

    const QByteArray m_original;
    const int m_unit;
    const bool m_hasOthers;
    QStringList m_removals;
    std::vector<DataSet> m_dataSets;
    QByteArray m_rest; // zeros, or what isn't IPTC
};

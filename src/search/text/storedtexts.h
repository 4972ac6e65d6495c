#pragma once

#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "search/text/textpattern.h"

#include <QVarLengthArray>
#include <span>

// Texts in the packed records of an item, without copying them. If the item has no such record, they are
// empty.

StoredText iptcTextOf(QByteArrayView packed, IptcText::Code index);

// Collects texts so that they can be compared one by one. Ignores empty ones.
class StoredTexts {
public:
    // Whether a list, such as keywords, counts as one text or as one text for each line.
    enum Lists { Whole, ByLine };
    explicit StoredTexts(Lists lists = Whole)
        : m_lists(lists)
    {
    }

    void add(const StoredText &text);
    void addList(const StoredText &text);
    void addId3(QByteArrayView packed);
    void addIptc(QByteArrayView packed);
    void addExif(QByteArrayView packed);
    void addDetails(const ItemDetails &details, std::span<const quint16> tags);

    bool isEmpty() const { return m_texts.isEmpty(); }
    bool anyMatches(const TextPattern &pattern) const;
    std::span<const StoredText> all() const { return {m_texts.constData(), size_t(m_texts.size())}; }

private:
    const Lists m_lists;
    QVarLengthArray<StoredText, 32> m_texts;
};

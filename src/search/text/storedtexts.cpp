/*
 * Gathers views of the texts in an item's packed records, each with its encoding, and compares a
 * pattern with them until one matches. The functions for the record types end in add(), which
 * drops empty texts, so isEmpty() tells whether there is any text at all. Since only views are
 * kept, the records must outlive the collection.
 */
#include "search/text/storedtexts.h"

#include "catalog/records/exifrecord.h"
#include "catalog/records/id3record.h"

#include <algorithm>

static TextEncoding iptcEncoding(int index, bool firstAreUtf8)
{
    // The flag from the record only decides for texts before FirstTexts; the later ones are UTF-8
    // in any case.
    return firstAreUtf8 || index >= IptcText::FirstTexts ? TextEncoding::Utf8 : TextEncoding::MacRoman;
}

StoredText iptcTextOf(QByteArrayView packed, IptcText::Code index)
{
    return {iptcStoredText(packed, index), iptcEncoding(index, iptcTextsAreUtf8(packed))};
}

void StoredTexts::add(const StoredText &text)
{
    if (!text.bytes.isEmpty())
        m_texts.append(text);
}

void StoredTexts::addList(const StoredText &text)
{
    if (m_lists == Whole)
        return add(text);
    const auto endsLine = [](char c) { return c == '\n' || c == '\r'; };
    for (QByteArrayView rest = text.bytes; !rest.isEmpty();) {
        const qsizetype length = std::find_if(rest.begin(), rest.end(), endsLine) - rest.begin();
        add({rest.first(length), text.encoding});
        // Skips the line end too, if there is one: for "a\nb" this leaves "b" and then nothing.
        // Between "\r" and "\n" there is an empty line, which add() drops.
        rest = rest.sliced(qMin(length + 1, rest.size()));
    }
}

void StoredTexts::addId3(QByteArrayView packed)
{
    const TextEncoding encoding = mp3TextsAreUtf8(packed) ? TextEncoding::Utf8 : TextEncoding::MacRoman;
    for (const QByteArrayView text : mp3StoredTexts(packed))
        add({text, encoding});
}

void StoredTexts::addIptc(QByteArrayView packed)
{
    const bool isUtf8 = iptcTextsAreUtf8(packed);
    for (const auto &[index, bytes] : iptcStoredTexts(packed)) {
        const bool isList = index == IptcText::Keywords || index == IptcText::Persons;
        const StoredText text = {bytes, iptcEncoding(index, isUtf8)};
        isList ? addList(text) : add(text);
    }
}

void StoredTexts::addExif(QByteArrayView packed)
{
    for (const QByteArrayView text : exifStoredTexts(packed))
        add({text});
}

void StoredTexts::addDetails(const ItemDetails &details, std::span<const quint16> tags)
{
    for (const quint16 tag : tags)
        add({details.view(tag)});
}

bool StoredTexts::anyMatches(const TextPattern &pattern) const
{
    return std::any_of(m_texts.begin(), m_texts.end(),
        [&](const StoredText &text) { return pattern.matches(text.bytes, text.encoding); });
}

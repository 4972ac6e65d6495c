#pragma once

#include <QByteArray>

// What a stored text says of itself: `<tag>value</tag>` near its beginning, in a line behind the tag that the
// text begins with. Plain scanning, like the rest of these files.
struct FileValues {
    const char *rootTag; // "VextalAlbum"
    const char *contentTag; // "item": the values end where the first of these begins; null: nowhere

    QByteArray find(QByteArrayView text, const char *tag) const; // null when absent
    // An empty value takes the element out. Null when the text does not begin as it should.
    QByteArray replaced(const QByteArray &text, const char *tag, const QByteArray &value) const;

private:
    QByteArrayView head(QByteArrayView text) const;
};

#pragma once

#include <QByteArray>

// Values that a text file stores about itself, as `<tag>value</tag>` near its beginning. Each is on its own
// line after the root tag. This searches for the tags as plain text, like all code that reads these files.
struct FileValues {
    const char *rootTag; // "VextalAlbum"
    const char *contentTag; // "item": the values end before the first one; if null, they can be anywhere

    QByteArray find(QByteArrayView text, const char *tag) const; // null if missing
    // An empty value removes the element. Returns null if the text doesn't start with the root tag.
    QByteArray replaced(const QByteArray &text, const char *tag, const QByteArray &value) const;

private:
    QByteArrayView head(QByteArrayView text) const;
};

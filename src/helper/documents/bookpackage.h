#pragma once

#include <QDateTime>
#include <QHash>
#include <QStringList>

// The package document (.opf) of an e-book: the book's metadata and the list of its files.
struct BookPackage {
    // Metadata by element name, such as "title" or "creator"; the first value if there are several.
    QHash<QString, QString> values;
    QStringList covers; // pictures that may be the cover, most likely first

    // If the document is damaged, reads as far as possible.
    static BookPackage decode(const QByteArray &document);
    QDateTime date() const; // date of publication, as local time; invalid if unknown
};

// Returns the book's text excerpt: for each value a label, the value and an empty line.
QString processOPFData(const BookPackage &package, bool isEncrypted);

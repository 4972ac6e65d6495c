#pragma once

#include <QDateTime>
#include <QHash>
#include <QStringList>

// The package document (.opf) of an electronic book: what the book says of itself, and which files it has.
struct BookPackage {
    QHash<QString, QString> values; // the first of each element among its metadata: "title", "creator"
    QStringList covers; // references to the pictures that may be its cover, the likeliest first

    static BookPackage decode(const QByteArray &document); // of a damaged one, what stands before the damage
    QDateTime date() const; // of its publication, as civil time; invalid when it has none
};

// Its excerpt: for each value a label, the value and an empty line.
QString processOPFData(const BookPackage &package, bool isEncrypted);

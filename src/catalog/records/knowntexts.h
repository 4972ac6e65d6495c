#pragma once

#include <QByteArray>

// What the catalog shows about a file, and what the file itself said when it was last read. They differ if
// the texts come from an imported list, if people have changed them only in the catalog, or if another
// program has dropped them from the file. Both are IPTC records, or empty.
struct KnownTexts {
    // From the fields of an item: ItemField::Iptc and textsInFileField.
    KnownTexts(const QByteArray &iptc, const QByteArray &different)
        : shown(iptc)
        , inFile(different.isEmpty() ? iptc : different)
    {
    }
    QByteArray differentInFile() const; // for textsInFileField

    // Takes over what another program has changed in the file. The catalog keeps the rest, which may exist
    // nowhere else.
    //
    // Some programs drop texts that they don't know when they save a photo. If it had a caption and keywords,
    // and has neither now, the catalog keeps them with the rating, and this returns true. If only some are
    // missing, people have removed them.
    bool follow(const QByteArray &found);

    QByteArray shown, inFile;
};
// An item field, far away from all others. Missing if the file says the same as the catalog.
constexpr quint32 textsInFileField = 0x49505446;
constexpr quint16 fileHasLostTexts = 0x7006; // an item detail that earlier versions stored instead

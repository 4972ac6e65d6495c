/*
 * Turns the names of items into names of folders. galleryFolderName makes one name usable, and
 * nameFor then adds numbers until it clashes with nothing on the page.
 */
#include "export/gallery/galleryfoldernames.h"

#include "core/files/acceptedpath.h"
#include "core/text/common.texts.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <QRegularExpression>

QString galleryFolderName(const QString &shownName)
{
    // Counted in bytes of UTF-8, because many file systems allow 255 bytes for a name and not 255
    // characters.
    constexpr qsizetype mostBytes = 240; // leaves room for a number
    const QString whole = feColonNameForString(shownName).normalized(QString::NormalizationForm_C);
    const QString name = QString::fromUtf8(cutUtf8(whole.toUtf8(), mostBytes));
    // "." and ".." would lead to the page's own folder or the one above it.
    return name.isEmpty() || name == "." || name == ".." ? Text::Untitled() : name;
}

QString GalleryFolderNames::nameFor(const QString &shownName)
{
    static const QRegularExpression ownFile("^(assets|index\\.html|\\d+(\\.thumb)?\\.jpg|\\d+\\.html)$",
        QRegularExpression::CaseInsensitiveOption);
    // sliced removes the path and its slash again, so feAcceptedPath must leave that part at the
    // same length.
    const QString wanted =
        feAcceptedPath(m_path + '/' + galleryFolderName(shownName)).sliced(m_path.size() + 1);
    QString name = wanted;
    // After "Trip", an item named "trip" gets "trip 1", and "assets" becomes "assets 1" even on an
    // empty page.
    for (int n = 1; ownFile.match(name).hasMatch() || m_taken.contains(name.toCaseFolded()); ++n)
        name = wanted + ' ' + QString::number(n);
    m_taken.insert(name.toCaseFolded());
    return name;
}

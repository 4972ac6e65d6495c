/*
 * Turns names from people into file names, finds the paths of catalogs and encodes texts for them.
 * A path is built from the catalog folder and the file name; lsGetCatalogPath prefers the target
 * if the catalog is reached through a link. Functions returning a path give null if it can't be
 * determined.
 */
#include "catalog/library/catalognames.h"

#include "catalog/contents/textencoding.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"

static constexpr int longestFileName = 255; // in bytes; the same for all file systems of Linux

QString safeFileName(const QString &name, const QString &extension)
{
    constexpr qsizetype longestNumber = 4; // " 100"
    // For ".tavrolind" this leaves 255 - 4 - 10 = 241 bytes. The limit is in bytes, so the name is
    // cut as UTF-8, where a letter can take several.
    const qsizetype longest = longestFileName - longestNumber - extension.size();
    QString safe = QString::fromUtf8(cutUtf8(name.toUtf8(), longest));
    if (feCheckFileNameRef(safe) != 0)
        safe = Text::Untitled();
    return safe + extension;
}

QString catalogFileExtension(bool currentFormat)
{
    return currentFormat ? ".tavrolind7" : ".tavrolind";
}

QString lsMakeFileNameFromName(const QString &name)
{
    return safeFileName(name, catalogFileExtension(false));
}

QString lsMakeFileName64FromName(const QString &name)
{
    return safeFileName(name, catalogFileExtension(true));
}

QString lsGetCatalogPathMayReturnAliasFile(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return {};
    const QString folder = lsGetCatFolderPath(catalog->block().mCatFolderID);
    const QString fileName = lsGetCatFileNameCFString(id);
    if (folder.isNull())
        TavLog("ERROR: lsGetCatalogPath folderPath is NULL");
    else if (fileName.isNull())
        TavLog("ERROR: lsGetCatalogPath catalogFileName is NULL");
    return folder.isNull() || fileName.isNull() ? QString() : folder + '/' + fileName;
}

QString lsGetCatalogPath(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    const QString fullPath = catalog ? QString::fromUtf8(catalog->field(CatalogField::FullPath)) : QString();
    return fullPath.isEmpty() ? lsGetCatalogPathMayReturnAliasFile(id) : fullPath;
}

// Returns 0 if no catalog in the list has this path.
quint32 lsGetCatalogIDFromFilePath(const QString &path)
{
    const CatalogRef catalog = CatalogList::singleton().findByPath(path);
    return catalog ? catalog->id() : 0;
}

Result encodeForCatalog(Catalog &catalog, const QString &text, QByteArray *bytes)
{
    // "é" exists in MacRoman, so such a text leaves an older catalog as it is. A Chinese name
    // doesn't fit and triggers the conversion.
    if (!catalog.usesUtf8()) {
        if (const std::optional<QByteArray> old = toMacRoman(text)) {
            *bytes = *old;
            return Result::Ok;
        }
        const auto convert = [](Catalog::Edit &edit) {
            convertTextsToUtf8(edit.block, edit.fields, edit.data);
            return int(Result::Ok);
        };
        // `bytes` must not be UTF-8 while the catalog still counts as MacRoman, so it stays unset
        // if the conversion fails.
        if (const Result error = catalog.edit(convert))
            return error;
    }
    *bytes = text.toUtf8();
    return Result::Ok;
}

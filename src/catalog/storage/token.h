#pragma once

#include <QHashFunctions>
#include <QtGlobal>

namespace ItemClass {
constexpr quint32 code(const char (&c)[5])
{
    return quint32(quint8(c[0])) << 24 | quint32(quint8(c[1])) << 16 | quint32(quint8(c[2])) << 8
        | quint8(c[3]);
}
inline constexpr quint32 Catalog = code("cCAT");
inline constexpr quint32 CatalogFolder = code("cCaF"); // catID: folder ID; 0 = the database folder
inline constexpr quint32 Item = code("cCiT"); // catID, catItemID
inline constexpr quint32 FoundSet = code("cFdS");
inline constexpr quint32 FoundItem = code("cFiT"); // catItemID: hit ID
inline constexpr quint32 AlbumsRoot = code("cMAK");
inline constexpr quint32 Album = code("cMAL");
inline constexpr quint32 AlbumGroup = code("cMAg");
inline constexpr quint32 SmartFoldersRoot = code("cQUR");
inline constexpr quint32 SmartFolder = code("cSMT");
inline constexpr quint32 SmartFolderGroup = code("cSMg");
inline constexpr quint32 SourceListRoot = code("cSRC");
inline constexpr quint32 FileCheckResults = code("cCKS");
inline constexpr quint32 DuplicatesRoot = code("cDRr");
inline constexpr quint32 Library = code("cLIB");
}

// Names everything that people can select. Catalog IDs are renumbered in every run, so a token
// is never stored. All words 0: no database item.
struct pmrToken {
    quint32 theClass = 0;
    quint32 catID = 0;
    quint32 catItemID = 0;

    bool isNull() const { return theClass == 0; }
    bool operator==(const pmrToken &) const = default; // word by word; see sameToken()
};

bool sameToken(const pmrToken &a, const pmrToken &b);
size_t qHash(const pmrToken &token, size_t seed = 0); // equal for tokens that sameToken() calls the same

pmrToken dbGetCatalogToken(quint32 catalog);
pmrToken dbGetCatalogParentToken(quint32 catalog);
pmrToken dbGetCatFolderToken(quint32 folder);
pmrToken dbGetCatFolderParentToken(quint32 folder);
pmrToken dbGetCatItemToken(quint32 catalog, quint32 item);
pmrToken dbGetCatItemTokenFromIndex(quint32 catalog, quint64 index);
pmrToken dbGetCatItemParentToken(quint32 catalog, quint32 item);

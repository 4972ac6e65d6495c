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
// CatID is the ID of the folder; 0 is the database folder.
inline constexpr quint32 CatalogFolder = code("cCaF");
inline constexpr quint32 Item = code("cCiT"); // uses catID and catItemID
inline constexpr quint32 FoundSet = code("cFdS");
inline constexpr quint32 FoundItem = code("cFiT"); // catItemID is the ID of the hit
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

// Identifies anything that people can select. Catalog IDs change every time the program starts, so never
// store a token. A token of zeros stands for nothing in the database.
struct pmrToken {
    quint32 theClass = 0;
    quint32 catID = 0;
    quint32 catItemID = 0;

    bool isNull() const { return theClass == 0; }
    bool operator==(const pmrToken &) const = default; // compares all values; see sameToken()
};

bool sameToken(const pmrToken &a, const pmrToken &b);
size_t qHash(const pmrToken &token, size_t seed = 0); // equal if sameToken() is true

pmrToken dbGetCatalogToken(quint32 catalog);
pmrToken dbGetCatalogParentToken(quint32 catalog);
pmrToken dbGetCatFolderToken(quint32 folder);
pmrToken dbGetCatFolderParentToken(quint32 folder);
pmrToken dbGetCatItemToken(quint32 catalog, quint32 item);
pmrToken dbGetCatItemTokenFromIndex(quint32 catalog, quint64 index);
pmrToken dbGetCatItemParentToken(quint32 catalog, quint32 item);

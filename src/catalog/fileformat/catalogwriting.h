#pragma once

#include "catalog/contents/blockzone.h"
#include "catalog/fileformat/savejournal.h"
#include "catalog/fileformat/storedcatalog.h"
#include "core/base/results.h"

class SideFile;

// Brings a catalog file from what it holds to what it should hold. The file stays where it is and only the
// bytes that differ are written, unless it is new, gets new blocks, or its items need the place where the
// blocks lie: then a whole new file takes its place. Whatever happens, the old or the new catalog is found.
class CatalogWriting {
public:
    // `side` has been taken for this path, and `old` is what the file holds.
    CatalogWriting(SideFile *side, const QString &path, const StoredCatalog &old)
        : m_side(side)
        , m_path(path)
        , m_old(old)
    {
    }
    ~CatalogWriting();

    // With `Blocks::Replace` the catalog gets `newBlocks`, or none when that is null.
    enum class Blocks { Keep, Replace };
    [[nodiscard]] int write(const CatalogContents &contents, Blocks blocks, const BLOBWriterRef *newBlocks,
        StoredCatalog *written);

private:
    int openOld();
    void prepareHeader();
    void placeZone();
    void setByteOrder();
    SharedBlocks namesInFile() const;

    int writeWhole();
    int writeZone(int file) const;
    int writeSections(int file) const;
    Result copyOldZone(int to) const;
    int writeChanges();
    std::vector<SaveJournal::Piece> changedPieces() const;

    SideFile *m_side;
    QString m_path;
    const StoredCatalog &m_old;
    int m_oldFile = -1;
    platform::FileId m_oldState; // when it was opened
    StoredCatalog m_new;
    Blocks m_blocks = Blocks::Keep;
    const BLOBWriterRef *m_newBlocks = nullptr;
    QByteArray m_fields;
    std::optional<BlockZone> m_zone; // the old one at its new place, when that has changed
    quint64 m_oldIndexStart = 0;
    bool m_whole = false;
    bool m_itemsKept = false; // the sections stay as they lie in the file
    bool m_namesKept = false;
};

#pragma once

#include "catalog/contents/blockzone.h"
#include "catalog/fileformat/savejournal.h"
#include "catalog/fileformat/storedcatalog.h"
#include "core/base/results.h"

class SideFile;

// Writes the changes of a catalog to its file. Usually, only the changed bytes are written. A new file
// replaces the old one if the catalog is new, gets new blocks, or if its items need so much room that the
// blocks would have to move. Even after a crash, either the old or the new catalog is complete.
class CatalogWriting {
public:
    // `side` must have been taken for this path. `old` is what the file contains now. `saveMark` is a
    // newSaveMark(), with which the file will end.
    CatalogWriting(SideFile *side, const QString &path, const StoredCatalog &old, const QByteArray &saveMark)
        : m_side(side)
        , m_path(path)
        , m_old(old)
        , m_saveMark(saveMark)
    {
    }
    ~CatalogWriting();

    // Blocks::Replace replaces the catalog's blocks with `newBlocks`, or removes them if that is null.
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
    const QByteArray m_saveMark;
    int m_oldFile = -1;
    platform::FileId m_oldState; // the file's state when it was opened
    StoredCatalog m_new;
    Blocks m_blocks = Blocks::Keep;
    const BLOBWriterRef *m_newBlocks = nullptr;
    QByteArray m_fields;
    std::optional<BlockZone> m_zone; // the old zone at its new position, if that has changed
    quint64 m_oldIndexStart = 0;
    bool m_whole = false;
    bool m_itemsKept = false; // the section in the file doesn't change
    bool m_namesKept = false;
};

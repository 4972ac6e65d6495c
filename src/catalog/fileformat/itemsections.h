#pragma once

#include "catalog/fileformat/catalogfile.h"

void countItems(const dynArray &items, dbmemCatBlock *block); // updates the numbers of files and folders

// Reads the item records and item fields of a catalog file. Files of the older format can have either byte
// order, and some have the wrong one in their header. This corrects the header's flags.
class ItemSections {
public:
    ItemSections(int file, CatalogHeader *header)
        : m_file(file)
        , m_header(header)
    {
    }

    // Call this if a file is read without its items. Only the items show whether the flags for the byte order
    // are right, and that can't be determined any more once another version has written the header.
    int settleByteOrder();
    int readItems(dynArray *items);
    int readNames(flexDynArray *names);

    bool itemsAsInFile = true;
    bool namesAsInFile = true;
    bool repaired = false;

private:
    int readChain(bool bigEndian, flexDynArray *names);

    int m_file;
    CatalogHeader *m_header;
};

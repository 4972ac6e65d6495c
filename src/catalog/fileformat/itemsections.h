#pragma once

#include "catalog/fileformat/catalogfile.h"

void countItems(const dynArray &items, dbmemCatBlock *block); // its files and folders

// Reads the item records and item fields of a catalog file. Files of the older format have them in either
// byte order, and some say the wrong one; the header's flags then tell the truth afterward.
class ItemSections {
public:
    ItemSections(int file, CatalogHeader *header)
        : m_file(file)
        , m_header(header)
    {
    }

    // For a file that is read without its items: only they tell whether its flags are right, and nobody
    // could find out any more once another version has written the header.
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

#pragma once

#include <QString>

struct ReaderResult;
class SqliteRows;

// Reads DiskLibrary's metadata of one file, which is stored as rows with a key and a value.
void readDiskLibraryMetadata(SqliteRows &pairs, const QString &fileName, ReaderResult &found);

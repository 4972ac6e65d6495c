#pragma once

struct ReaderResult;
class SqliteRows;

// What DiskLibrary says of one file, as rows of a key and a value.
void readDiskLibraryMetadata(SqliteRows &pairs, ReaderResult &found);

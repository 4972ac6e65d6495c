#pragma once

#include "importers/request/importrequest.h"

#include <span>

class TemporaryFolder;
struct sqlite3;
struct sqlite3_stmt;

// Another program's database. Nothing is written to it or to its folder. If that program was interrupted
// during a change, there is a "-wal" or "-journal" file next to the database, so a copy of both is read.
class SqliteFile {
public:
    SqliteFile(const QString &path, const Progress &progress); // Stop also interrupts a long query
    ~SqliteFile();
    SqliteFile(const SqliteFile &) = delete;

    // Whether the file has all these tables; false if it isn't a database.
    bool hasTables(std::initializer_list<const char *> names);
    quint64 countRows(const char *table);
    // The results for a file without the right tables, and for one that was read.
    ImportOutcome withoutTables() const;
    ImportOutcome outcome() const;

private:
    friend class SqliteQuery;
    void note(int result);

    std::unique_ptr<TemporaryFolder> m_copy;
    sqlite3 *m_database = nullptr;
    int m_error = 0; // the first error, except for Stop
};

// A statement whose "?" is a number. If it fails, it has no rows, and SqliteFile remembers the error. A
// missing table has no rows but isn't an error.
class SqliteQuery {
public:
    SqliteQuery(SqliteFile &file, const QByteArray &sql);
    ~SqliteQuery();
    SqliteQuery(const SqliteQuery &) = delete;

    void begin(qint64 parameter);
    bool next(); // goes to the next row, initially the first

    // Values of the current row. NULL is 0, a null text or null data.
    qint64 number(int column) const;
    QString text(int column) const;
    QByteArray data(int column) const;

private:
    SqliteFile &m_file;
    sqlite3_stmt *m_statement = nullptr;
};

// Finds the rows of a table that belong to an item. Other programs' tables may have no index for that column,
// and scanning the table for each item would take forever, so the first call to find() makes an index.
class SqliteRows {
public:
    SqliteRows(
        SqliteFile &file, const QByteArray &table, const QByteArray &keyColumn, const QByteArray &columns);

    void find(qint64 key);
    bool next(); // goes to the item's next row, initially the first, in table order
    const SqliteQuery &row() const { return m_row; }

private:
    struct Entry {
        qint64 key;
        qint64 row;
        auto operator<=>(const Entry &) const = default;
    };

    void makeIndex();

    SqliteFile &m_file;
    const QByteArray m_scan;
    SqliteQuery m_row;
    std::vector<Entry> m_index;
    bool m_hasIndex = false;
    std::span<const Entry> m_found; // rows that haven't been read yet
};

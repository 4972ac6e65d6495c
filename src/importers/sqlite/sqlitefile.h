#pragma once

#include "importers/request/importrequest.h"

#include <span>

class TemporaryFolder;
struct sqlite3;
struct sqlite3_stmt;

// The database of another program. Nothing is written to it or beside it. Where its program ended before a
// change was whole, a "-wal" or "-journal" file lies beside it, and a copy is read together with that.
class SqliteFile {
public:
    SqliteFile(const QString &path, const Progress &progress); // Stop also ends a long query
    ~SqliteFile();
    SqliteFile(const SqliteFile &) = delete;

    // Whether it has them, as plain tables; false for a file that is no database.
    bool hasTables(std::initializer_list<const char *> names);
    quint64 countRows(const char *table);
    // Of a file without the tables of its format, and of one that was read.
    ImportOutcome withoutTables() const;
    ImportOutcome outcome() const;

private:
    friend class SqliteQuery;
    void note(int result);

    std::unique_ptr<TemporaryFolder> m_copy;
    sqlite3 *m_database = nullptr;
    int m_error = 0; // the first that was no Stop
};

// One statement, whose "?" is a number. A failed one has no rows, and its file remembers the error; a table
// that is not there has no rows either, and is no error.
class SqliteQuery {
public:
    SqliteQuery(SqliteFile &file, const QByteArray &sql);
    ~SqliteQuery();
    SqliteQuery(const SqliteQuery &) = delete;

    void begin(qint64 parameter);
    bool next(); // to the first row, and then on

    // Of the row, by column. NULL is 0, a null text and null data.
    qint64 number(int column) const;
    QString text(int column) const;
    QByteArray data(int column) const;

private:
    SqliteFile &m_file;
    sqlite3_stmt *m_statement = nullptr;
};

// The rows of a table that belong to an item. Foreign tables may have no index on that column, and a scan for
// each item would take forever, so the first question makes one.
class SqliteRows {
public:
    SqliteRows(
        SqliteFile &file, const QByteArray &table, const QByteArray &keyColumn, const QByteArray &columns);

    void find(qint64 key);
    bool next(); // to the first of its rows, and then on, in the table's order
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
    std::span<const Entry> m_found; // those to come
};

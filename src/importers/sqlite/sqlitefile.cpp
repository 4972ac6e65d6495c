/*
 * Reads another program's SQLite database for the importers. It is opened in place as immutable
 * or, if a log beside it is still needed, as a copy in a temporary folder, where SQLite can
 * complete or undo the change. Queries report errors to the database object, which keeps the first
 * one, so an importer can read on without checks and ask for the outcome at the end. Lookups by
 * key use an index in memory, then fetch the row by its rowid. The database object must outlive
 * its queries, which hold a reference to it.
 */
#include "importers/sqlite/sqlitefile.h"

#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "platform/files/copying.h"

#include <QFileInfo>
#include <sqlite3.h>

namespace {
constexpr char writeAheadLog[] = "-wal";
constexpr char rollbackJournal[] = "-journal"; // for undoing a change that was interrupted
constexpr QByteArrayView journalMark("\xD9\xD5\x05\xF9\x20\xA1\x63\xD7", 8);

// A journal may remain after its change is complete, but then has no marker.
bool isOpenJournal(const QString &path)
{
    QFile journal(path);
    return QFileInfo(path).isFile() && journal.open(QFile::ReadOnly)
        && journal.read(journalMark.size()) == journalMark;
}

// Returns the suffixes of the logs next to the library that are still needed.
QStringList openLogsOf(const QString &path)
{
    QStringList logs;
    // An empty write-ahead log holds no changes, so it is no reason to make a copy.
    if (const QFileInfo log(path + writeAheadLog); log.isFile() && log.size() > 0)
        logs << writeAheadLog;
    if (isOpenJournal(path + rollbackJournal))
        logs << rollbackJournal;
    return logs;
}

// A journal can name another file at its end, which SQLite would then delete.
bool namesAnotherFile(const QString &journal)
{
    QFile file(journal);
    // A file shorter than the mark is read from its start and can't match. If no journal was
    // copied, opening fails and the answer is false.
    return file.open(QFile::ReadOnly) && file.seek(qMax(0, file.size() - journalMark.size()))
        && file.readAll() == journalMark;
}

bool copyTo(const QString &target, const QString &source)
{
    platform::CopyObserver observer;
    return platform::copyItem(fileSystemPath(source), fileSystemPath(target),
               {platform::CopyOptions::Rights::AsNew}, observer)
        == 0;
}

std::unique_ptr<TemporaryFolder> copyOfLibrary(
    const QString &path, const QStringList &logs, const QString &name)
{
    auto folder = std::make_unique<TemporaryFolder>();
    const QString copy = folder->path() + '/' + name;
    if (folder->path().isNull())
        return nullptr;
    // Copy the logs last, because the other program may be running.
    for (const QString &end : QStringList("") + logs) {
        // Each log takes the copy's name plus its own suffix, because SQLite finds logs by the
        // name of the database.
        if (!hasRoomFor(feGetFileSize(path + end), folder->path()) || !copyTo(copy + end, path + end))
            return nullptr;
    }
    return namesAnotherFile(copy + rollbackJournal) ? nullptr : std::move(folder);
}

// SQLite calls this during a query. A result other than 0 ends the query with SQLITE_INTERRUPT,
// which note() doesn't count as an error.
int isStopped(void *progress)
{
    return static_cast<const Progress *>(progress)->isCancelled();
}
}

SqliteFile::SqliteFile(const QString &path, const Progress &progress)
{
    static constexpr char nameOfCopy[] = "library";
    constexpr int stepsBetweenLooks = 10'000;
    // Bounds for the longest string, blob or row that SQLite accepts, which otherwise follows the
    // library's size: 300 KB gives 1 MB, 50 MB stays 50 MB, and 5 GB gives 1 GB, which still fits
    // an int.
    constexpr quint64 leastLength = 1 << 20, mostLength = 1 << 30;

    // The "immutable" parameter works only in a URI. In it, a "?" in a folder's name would end the
    // path, so the path is percent-encoded except for its slashes.
    int flags = SQLITE_OPEN_URI | SQLITE_OPEN_READONLY;
    // SQLite doesn't lock an immutable file, and so creates no other file next to it.
    QByteArray address = "file:" + fileSystemPath(path).toPercentEncoding("/") + "?immutable=1";
    if (const QStringList logs = openLogsOf(path); !logs.isEmpty()) {
        m_copy = copyOfLibrary(path, logs, nameOfCopy);
        if (!m_copy) {
            m_error = SQLITE_IOERR;
            return;
        }
        // SQLite must write to the copy to roll back its journal or to use its write-ahead log.
        // The address is now a plain path, so the URI flag is gone, too.
        flags = SQLITE_OPEN_READWRITE;
        address = fileSystemPath(m_copy->path() + '/' + nameOfCopy);
    }
    note(sqlite3_open_v2(address.constData(), &m_database, flags, nullptr));
    if (!m_database || m_error)
        return;
    // The schema may be malicious, too, because it can contain expressions.
    sqlite3_db_config(m_database, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(m_database, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_limit(
        m_database, SQLITE_LIMIT_LENGTH, int(std::clamp(feGetFileSize(path), leastLength, mostLength)));
    sqlite3_progress_handler(m_database, stepsBetweenLooks, isStopped, const_cast<Progress *>(&progress));
}

SqliteFile::~SqliteFile()
{
    // This also accepts null. The folder of the copy is a member, so it goes only after the
    // database is closed.
    sqlite3_close_v2(m_database);
}

void SqliteFile::note(int result)
{
    const bool isError = result != SQLITE_OK && result != SQLITE_ROW && result != SQLITE_DONE;
    if (isError && result != SQLITE_INTERRUPT && m_error == 0)
        m_error = result;
}

bool SqliteFile::hasTables(std::initializer_list<const char *> names)
{
    QByteArrayList tables;
    // "wr = 0" leaves out tables without a rowid, which SqliteRows needs. Names are compared in
    // lower case because SQLite ignores their case.
    SqliteQuery query(
        *this, "select name from pragma_table_list where schema = 'main' and type = 'table' and wr = 0");
    while (query.next())
        tables.append(query.data(0).toLower());
    return std::ranges::all_of(
        names, [&](const char *name) { return tables.contains(QByteArray(name).toLower()); });
}

quint64 SqliteFile::countRows(const char *table)
{
    SqliteQuery query(*this, QByteArray("select count(*) from ") + table);
    return query.next() ? quint64(query.number(0)) : 0;
}

ImportOutcome SqliteFile::withoutTables() const
{
    // SQLITE_OK means a readable database that belongs to some other program. Other errors, such
    // as a failed copy, say nothing about the format.
    const bool isNoDatabase = m_error == SQLITE_OK || m_error == SQLITE_NOTADB;
    return {isNoDatabase ? ImportOutcome::OtherFormat : ImportOutcome::Trouble};
}

ImportOutcome SqliteFile::outcome() const
{
    return {m_error ? ImportOutcome::Trouble : ImportOutcome::Imported};
}

SqliteQuery::SqliteQuery(SqliteFile &file, const QByteArray &sql)
    : m_file(file)
{
    if (!file.m_database)
        return;
    const int result =
        sqlite3_prepare_v2(file.m_database, sql.constData(), int(sql.size()), &m_statement, nullptr);
    // Libraries of earlier versions don't have all tables, which is fine.
    const bool hasNoTable =
        result == SQLITE_ERROR && QByteArrayView(sqlite3_errmsg(file.m_database)).startsWith("no such table");
    if (!hasNoTable)
        file.note(result);
}

SqliteQuery::~SqliteQuery()
{
    sqlite3_finalize(m_statement);
}

void SqliteQuery::begin(qint64 parameter)
{
    // A statement that has been stepped accepts no new value until it is reset.
    sqlite3_reset(m_statement);
    sqlite3_bind_int64(m_statement, 1, parameter);
}

bool SqliteQuery::next()
{
    if (!m_statement)
        return false;
    // After the last row, another step would start the statement again, so callers must stop at
    // the first false.
    const int result = sqlite3_step(m_statement);
    m_file.note(result);
    return result == SQLITE_ROW;
}

qint64 SqliteQuery::number(int column) const
{
    return sqlite3_column_int64(m_statement, column);
}

QString SqliteQuery::text(int column) const
{
    // The text must be fetched before its size, because fetching may convert it to UTF-8 and so
    // change the number of bytes. SQLite's pointer lasts only until the next step, hence the copy.
    const auto *const bytes = reinterpret_cast<const char *>(sqlite3_column_text(m_statement, column));
    return bytes ? QString::fromUtf8(bytes, sqlite3_column_bytes(m_statement, column)) : QString();
}

QByteArray SqliteQuery::data(int column) const
{
    const auto *const bytes = static_cast<const char *>(sqlite3_column_blob(m_statement, column));
    return bytes ? QByteArray(bytes, sqlite3_column_bytes(m_statement, column)) : QByteArray();
}

SqliteRows::SqliteRows(
    SqliteFile &file, const QByteArray &table, const QByteArray &keyColumn, const QByteArray &columns)
    : m_file(file)
    , m_scan("select " + keyColumn + ",rowid from " + table + " where " + keyColumn + " is not null")
    , m_row(file, "select " + columns + " from " + table + " where rowid = ?")
{
}

void SqliteRows::makeIndex()
{
    SqliteQuery scan(m_file, m_scan);
    while (scan.next())
        m_index.push_back({scan.number(0), scan.number(1)});
    // Sorts by key, then by rowid, which gives table order within a key. Entries (7,5), (3,2),
    // (7,1) become (3,2), (7,1), (7,5), so find(7) yields rows 1 and 5.
    std::ranges::sort(m_index);
    m_hasIndex = true;
}

void SqliteRows::find(qint64 key)
{
    if (!m_hasIndex)
        makeIndex();
    m_found = std::ranges::equal_range(m_index, key, {}, &Entry::key);
}

bool SqliteRows::next()
{
    while (!m_found.empty()) {
        // A row that can't be fetched is passed over, and the item's next one is tried.
        m_row.begin(m_found.front().row);
        m_found = m_found.subspan(1);
        if (m_row.next())
            return true;
    }
    return false;
}

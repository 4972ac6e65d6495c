#pragma once

#include "catalog/fixtures/samplecatalog.h"
#include "search/findengine.h"

#include <QDateTime>
#include <QMap>

// An item that searches can find.
struct FindableItem {
    QString path; // folders end with a slash
    quint64 size = 1;
    quint32 flags = 0;
    QMap<quint32, QByteArray> fields = {}; // in addition to its name
    QDateTime created = {};
    QDateTime modified = {};
    quint32 type = 0;
    quint32 creator = 0;
};

struct FindCase {
    findQueryRow row;
    QString found; // the names, separated by spaces
};

// Catalogs in the database, and the engine that searches them.
class FindCatalogs {
public:
    FindCatalogs();
    ~FindCatalogs();

    CatalogRef add(const QString &name, const std::vector<FindableItem> &items);
    CatalogRef add(const QString &name, const ItemData &items);

    // The names of the items that match this condition, in their order.
    QStringList find(const findQueryRow &row) const;
    // The names of everything that a search finds, including catalogs.
    QStringList find(const findQueryRecord &query) const;

    void check(const std::vector<FindCase> &cases) const;
    // Also checks that every comparison of each kind in the table has a case that finds something.
    void checkEveryComparison(
        const std::vector<FindCase> &cases, const QList<quint16> &testedElsewhere = {}) const;

private:
    SharedFolder m_folder;
};

ItemData findableItems(const std::vector<FindableItem> &items);
// The names of the items that match the condition at this time, separated by spaces.
std::string matchesAt(const QDateTime &now, const findQueryRow &row, const std::vector<FindableItem> &items);
findQueryRecord queryOf(const std::vector<findQueryRow> &rows, bool isAND = true);

findQueryRow textRow(quint16 kind, quint16 comparison, const QString &text);
findQueryRow numberRow(quint16 kind, quint16 comparison, qint64 number);
findQueryRow dateRow(quint16 kind, quint16 comparison, const QDateTime &date);
QDateTime civil(int year, int month, int day, int hour = 0, int minute = 0);

#pragma once

#include "search/foundpart.h"

#include <QHash>
#include <memory>
#include <mutex>

// The hits of a search in their order. Whoever calls holds `mutex`.
class FoundList {
public:
    static FoundList &singleton();

    std::mutex mutex;

    quint64 count() const { return m_count; }
    void add(FoundPart &&part);
    void remove(quint32 hit);
    void clear(); // IDs go on

    FoundHit *find(quint32 hit); // null when there is none
    const FoundHit *last() const;
    QString name(quint32 hit);
    void setName(quint32 hit, const QString &name);
    quint32 findItem(quint32 catalog, quint32 item); // 0 when it was not found
    bool hasCatalog(quint32 catalog) const;

    using IDs = std::shared_ptr<const std::vector<quint32>>;
    IDs all();

private:
    struct Part {
        quint32 firstID;
        FoundPart found;
    };
    Part *partOf(quint32 hit);
    template <typename Visitor>
    void forEach(const Visitor &visitor) const;

    std::vector<Part> m_parts;
    quint64 m_count = 0;
    quint32 m_nextID = 1;
    QHash<quint32, QString> m_newNames;
    // Made when they are first asked for, and anew when the list has changed.
    IDs m_all;
    std::optional<QHash<quint64, quint32>> m_byItem;
};

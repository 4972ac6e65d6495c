#pragma once

#include <QByteArray>
#include <QHash>
#include <vector>

namespace platform {

struct TreeChange {
    // Renamed is reported for both the old and the new path.
    enum Kind { Created, Deleted, Renamed, Modified };

    QByteArray path;
    Kind kind = Modified;
};

// Reports all changes in a folder, at any depth, from now on. Doesn't follow links.
class TreeWatch {
public:
    explicit TreeWatch(const QByteArray &folder);
    ~TreeWatch();
    TreeWatch(const TreeWatch &) = delete;

    bool isValid() const { return !m_folders.isEmpty(); }
    // Returns early if something has changed; can run at the same time as takeChanges().
    void wait(int milliseconds) const;
    // Returns all changes that were complete before this call. If the system has lost some, the top folder is
    // reported as Modified.
    std::vector<TreeChange> takeChanges();

private:
    void watch(const QByteArray &folder, std::vector<TreeChange> *created);
    void forget(const QByteArray &folder);
    void take(int watched, quint32 what, const QByteArray &name, std::vector<TreeChange> &changes);

    const QByteArray m_top;
    const int m_events;
    QHash<int, QByteArray> m_folders;
};
}

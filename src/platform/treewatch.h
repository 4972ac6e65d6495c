#pragma once

#include <QByteArray>
#include <QHash>
#include <vector>

namespace platform {

struct TreeChange {
    enum Kind { Created, Deleted, Renamed, Modified }; // a renamed item is told by its old and its new path

    QByteArray path;
    Kind kind = Modified;
};

// Hears of what anybody changes in a folder, at any depth and from now on. Links are not followed.
class TreeWatch {
public:
    explicit TreeWatch(const QByteArray &folder);
    ~TreeWatch();
    TreeWatch(const TreeWatch &) = delete;

    bool isValid() const { return !m_folders.isEmpty(); }
    void wait(int milliseconds) const; // or until something has happened; beside takeChanges() too
    // All that was finished before this call. When the system has lost count, the top folder is Modified.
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

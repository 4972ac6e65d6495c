#pragma once

#include "catalog/contents/updatemark.h"
#include "core/feedback/progress.h"

#include <QMap>
#include <vector>

// What twins have in common, in the order in which the window offers it.
enum class DuplicateKey { Name, NameNoExtension, Md5, Isrc, Bext };
enum class DuplicateKind { All = 1, Photos, Movies, Audio, Media };

struct dupSearchParamBlock {
    std::vector<quint32> catalogs;
    bool uniqueOnly = false; // what has no twin, in place of the twins
    bool foldersOnly = false;
    DuplicateKey key = DuplicateKey::Name;
    bool sameSize = false;
    bool sameCreationDate = false;
    bool sameModificationDate = false;
    DuplicateKind fileKind = DuplicateKind::All;
    quint64 minSize = 0; // 0: any
};

struct DuplicateMember {
    quint32 catalog = 0;
    quint32 item = 0;

    auto operator<=>(const DuplicateMember &) const = default;
};

struct DuplicateGroups {
    // Group after group, each in ascending order as the groups themselves are.
    std::vector<DuplicateMember> members;
    std::vector<quint32> sizes; // of the groups; empty when every member stands alone, as unique ones do
    // A file counts once, however many catalogs list it. These are members and their further entries, in
    // ascending order.
    std::vector<std::pair<DuplicateMember, DuplicateMember>> alsoListed;
    QMap<quint32, UpdateMark> catalogs; // that were searched: after the next update the IDs mean others

    size_t count() const { return sizes.empty() ? members.size() : sizes.size(); }
};

// Looks for twins, or for what has none, in copies of the catalogues: a job.
class DuplicateSearch {
public:
    explicit DuplicateSearch(dupSearchParamBlock what);
    ~DuplicateSearch();

    int run(Progress &progress); // Result::Cancelled: stopped, with the groups that were complete by then
    quint64 found() const { return m_found; } // so far; any thread
    bool missedAllKeys() const { return m_missedAllKeys; } // afterwards: no item had what was to be compared
    DuplicateGroups takeGroups() { return std::move(m_groups); } // afterwards

private:
    struct OpenCatalog;
    struct Candidate;
    struct Bucket;
    struct Collected;

    void load(Progress &progress);
    std::vector<Collected> collect(Progress &progress);
    void collectFrom(const OpenCatalog &catalog, size_t begin, size_t end, Collected &found) const;
    bool isWanted(const class FindItem &item) const;
    quint64 hashOf(const Candidate &candidate) const;
    bool areTwins(const Candidate &one, const Candidate &other) const;
    Bucket group(const std::vector<Collected> &collected, size_t bucket) const;
    std::vector<Bucket> groupAll(std::vector<Collected> &&collected, Progress &progress);
    void putInOrder(const std::vector<Bucket> &buckets);
    void addFurtherEntries();

    const dupSearchParamBlock m_what;
    std::vector<std::unique_ptr<OpenCatalog>> m_catalogs;
    std::atomic<quint64> m_found = 0;
    bool m_missedAllKeys = false;
    DuplicateGroups m_groups;
};

#pragma once

#include "catalog/contents/updatemark.h"
#include "core/feedback/filenotes.h"
#include "core/feedback/progress.h"

#include <QMap>
#include <vector>

// What duplicates have in common. The order is the same as in the window.
enum class DuplicateKey { Name, NameNoExtension, Md5, Isrc, Bext };
enum class DuplicateKind { All = 1, Photos, Movies, Audio, Media };

struct dupSearchParamBlock {
    std::vector<quint32> catalogs;
    bool uniqueOnly = false; // finds items without duplicates instead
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
    // One group after another. Members and groups are in ascending order.
    std::vector<DuplicateMember> members;
    std::vector<quint32> sizes; // of the groups; empty if every group has one member, as with unique items
    // A file counts only once, even if several catalogs list it. These are pairs of a member and another
    // entry of its file, in ascending order.
    std::vector<std::pair<DuplicateMember, DuplicateMember>> alsoListed;
    // Those with members or entries, or all searched ones if unique items are wanted. If one of them is
    // updated, the list is no longer right.
    QMap<quint32, UpdateMark> catalogs;

    size_t count() const { return sizes.empty() ? members.size() : sizes.size(); }
};

// Searches copies of the catalogs for duplicates, or for items without any. Run it as a job.
class DuplicateSearch {
public:
    explicit DuplicateSearch(dupSearchParamBlock what);
    ~DuplicateSearch();

    int run(Progress &progress); // Result::Cancelled: people stopped it; groups that were complete are kept
    quint64 found() const { return m_found; } // so far; any thread
    // After run(): whether items lacked the value to compare, such as a checksum.
    enum class KeysMissed { None, Some, All };
    KeysMissed keysMissed() const { return m_keysMissed; }
    // After run(), if it looked for items without duplicates: cataloged folders that are gone from their
    // connected disks. They were left out, because another catalog may list the same files at their new
    // place.
    const QList<FileNote> &goneFolders() const { return m_goneFolders; }
    DuplicateGroups takeGroups() { return std::move(m_groups); } // after run()

private:
    struct OpenCatalog;
    struct Candidate;
    struct Bucket;
    struct Group;
    struct Grouped;
    struct Collected;

    void load(Progress &progress);
    void lendFindings();
    std::vector<Collected> collect(Progress &progress);
    void collectFrom(size_t catalog, size_t begin, size_t end, Collected &found) const;
    bool isWanted(const class FindItem &item) const;
    DuplicateMember memberFor(const Candidate &candidate) const;
    quint64 hashOf(const Candidate &candidate) const;
    bool areTwins(const Candidate &one, const Candidate &other) const;
    QString pathOf(const Candidate &candidate) const;
    bool areTwoFiles(const Candidate &older, const Candidate &newer) const;
    void addTo(Group &group, const Candidate &candidate) const;
    Grouped findGroups(const std::vector<Collected> &collected, size_t bucket) const;
    Bucket group(const std::vector<Collected> &collected, size_t bucket) const;
    std::vector<Bucket> groupAll(std::vector<Collected> &&collected, Progress &progress);
    void putInOrder(const std::vector<Bucket> &buckets);
    void addFurtherEntries();
    void forgetCatalogsWithoutDuplicates();

    const dupSearchParamBlock m_what;
    std::vector<std::unique_ptr<OpenCatalog>> m_catalogs;
    std::atomic<quint64> m_found = 0;
    KeysMissed m_keysMissed = KeysMissed::None;
    QList<FileNote> m_goneFolders;
    DuplicateGroups m_groups;
};

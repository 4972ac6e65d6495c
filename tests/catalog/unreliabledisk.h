#pragma once

#include "platform/files/filelayer.h"

#include <QByteArray>
#include <QString>
#include <map>
#include <random>
#include <vector>

// A disk that loses power or runs full at a chosen moment. It remembers what was flushed, so tests can check
// what would be left after a restart.
class UnreliableDisk : public platform::FileLayer {
public:
    explicit UnreliableDisk(const QString &folder); // its current contents count as flushed
    ~UnreliableDisk() override;

    enum class Failure { PowerCut, Full };
    void failAfter(int calls, Failure failure); // counts only calls that change something
    int calls() const { return m_calls; }

    // What happens to data that wasn't flushed: all of it is lost, all is kept, or some of it.
    enum class Unflushed { Lost, Kept, Mixed };
    void restart(const QString &folder, Unflushed unflushed, std::mt19937 &random) const;

    int open(const char *path, int flags, mode_t mode) override;
    ssize_t pwrite(int file, const void *data, size_t length, off_t offset) override;
    int ftruncate(int file, off_t length) override;
    int fsync(int file) override;
    int rename(const char *from, const char *to, unsigned flags) override;
    int remove(const char *path) override;

private:
    using Inode = quint64;
    struct Write {
        quint64 offset;
        QByteArray bytes;
        bool cuts; // truncates the file at the offset
        void apply(QByteArray *content) const;
    };
    struct File {
        QByteArray flushed;
        std::vector<Write> unflushed;
    };
    struct NameChange {
        QByteArray path;
        Inode inode; // 0: the name is deleted
    };

    bool fails(int error);

    std::map<Inode, File> m_files;
    std::map<QByteArray, Inode> m_names; // flushed
    std::vector<NameChange> m_nameChanges;
    int m_calls = 0;
    int m_callsLeft = -1;
    Failure m_failure = Failure::PowerCut;
};

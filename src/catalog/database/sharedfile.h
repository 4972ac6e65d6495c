#pragma once

#include "core/base/results.h"
#include "platform/files/files.h"

#include <QString>
#include <functional>
#include <optional>

// A small file in the open database's folder for shared information, which other programs and computers can
// change, too. Main thread. If somebody has put a link in its place, it's neither read nor changed, because
// everybody could then read the private file that the link leads to.
class SharedFile {
public:
    SharedFile(QString name, quint64 largest)
        : m_name(std::move(name))
        , m_largest(largest)
    {
    }

    const QString &name() const { return m_name; }
    bool isLocked() const; // whether people can't change it

    // Calls `take` with the file's content, or with an empty one if there is no file. Skips this if the
    // content is the same as when it was last read or stored. `take` returns false if it doesn't understand
    // the content.
    using Take = std::function<bool(const QByteArray &content)>;
    Result read(const Take &take);

    // Locks the file, reads what others have changed, and stores what `change` returns; null stores nothing.
    // A file that can't be read is never overwritten. After a failure, the file still contains what was last
    // passed to `take`.
    Result change(const Take &take, const std::function<QByteArray()> &change);

private:
    QString path(bool makeFolder = false) const;
    Result readAt(const QString &path, const Take &take);

    const QString m_name;
    const quint64 m_largest;
    // The file's state when it was last read; zeros if there was no file.
    std::optional<platform::FileId> m_seen;
    QString m_seenPath;
    std::optional<QByteArray> m_taken; // the content that was last passed to `take` or stored
    bool m_isUnderstood = true;
};

#pragma once

#include "core/base/results.h"
#include "platform/files.h"

#include <QString>
#include <functional>
#include <optional>

// A small file among the shared information of the open database, which other programs and computers change
// as well. Main thread.
class SharedFile {
public:
    SharedFile(QString name, quint64 largest)
        : m_name(std::move(name))
        , m_largest(largest)
    {
    }

    const QString &name() const { return m_name; }
    bool isLocked() const; // people may not change it

    // Calls `take` with the content unless that is what was taken or stored last; empty: there is no file. It
    // answers false when that is not the file's format.
    using Take = std::function<bool(const QByteArray &content)>;
    Result read(const Take &take);

    // Reads what others have changed, and stores what `change` then answers, while they wait. A file that
    // cannot be read is never written over. Null: there is nothing to store. After a failure, what `take` has
    // got last still stands in the file.
    Result change(const Take &take, const std::function<QByteArray()> &change);

private:
    QString path(bool makeFolder = false) const;
    Result readAt(const QString &path, const Take &take);

    const QString m_name;
    const quint64 m_largest;
    std::optional<platform::FileId> m_seen; // as it was read last; zeros: there was none
    QString m_seenPath;
    std::optional<QByteArray> m_taken; // the content that `take` has got, or that was stored
    bool m_isUnderstood = true;
};

#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <memory>
#include <optional>

// Reads the members of a ZIP archive. Unpacked sizes come from outside: a member above the limit is
// refused.
class zipFile {
public:
    static std::unique_ptr<zipFile> open(const QString &path);
    ~zipFile();

    struct Member {
        QString name;
        quint64 size = 0;
        quint64 packedSize = 0;
        quint16 dosTime = 0;
        quint16 dosDate = 0;
    };
    QList<Member> members();
    // Empty when there is no such member, or when it is damaged or encrypted.
    std::optional<QByteArray> read(const QString &name, quint64 limit = quint64(256) << 20);

private:
    explicit zipFile(void *handle)
        : m_handle(handle)
    {
    }
    void *m_handle;
};

std::optional<QByteArray> readFileDataFromZip(zipFile &archive, const QString &name);
// Packs a file, or what a folder holds, into a new archive; the original goes only when that is whole.
Result compressToZIPFile(const QString &source, const QString &target, bool deleteOriginal);

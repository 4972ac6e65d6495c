#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <memory>
#include <optional>

// Reads the files in a ZIP archive. An archive can lie about unpacked sizes, so files larger than a limit are
// rejected.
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
    // Empty if the archive has no such file, or if the file is damaged or encrypted.
    std::optional<QByteArray> read(const QString &name, quint64 limit = quint64(256) << 20);

private:
    explicit zipFile(void *handle)
        : m_handle(handle)
    {
    }
    void *m_handle;
};

std::optional<QByteArray> readFileDataFromZip(zipFile &archive, const QString &name);
// Packs a file, or the contents of a folder, into a new archive. The original is deleted only after the
// archive is complete.
Result compressToZIPFile(const QString &source, const QString &target, bool deleteOriginal);

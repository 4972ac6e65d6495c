#pragma once

#include "core/base/results.h"
#include "metadata/xmp/xmpmeta.h"

struct _XmpFile;

// The XMP inside a media file. If there is any, the toolkit adds values from the file's other metadata.
class XmpFile {
public:
    explicit XmpFile(const QString &path);
    ~XmpFile();
    XmpFile(const XmpFile &) = delete;

    // Returns 0, Result::Missing if the file has no XMP, or the toolkit's error number (above 0). `packet`
    // gets the file's own XMP, without the values that the toolkit adds.
    int read(XmpMeta *meta, QByteArray *packet = nullptr);

    // The same, but also returns values that exist only in the file's other metadata.
    bool readForWriting(XmpMeta *meta);

private:
    bool isOpen() const;
    std::optional<QByteArray> packet() const; // exact bytes; empty if there is no XMP
    QByteArray hiddenPacket() const; // in places where the toolkit doesn't look
    bool readAll(XmpMeta *meta, const QByteArray &packet) const;

    QString m_path;
    _XmpFile *m_file = nullptr;
};

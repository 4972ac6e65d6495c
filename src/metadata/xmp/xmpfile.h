#pragma once

#include "core/base/results.h"
#include "metadata/xmp/xmpmeta.h"

struct _XmpFile;

// The XMP inside a media file. What the file tells in its other metadata is part of it, when there is any.
class XmpFile {
public:
    explicit XmpFile(const QString &path);
    ~XmpFile();
    XmpFile(const XmpFile &) = delete;

    // 0; Result::Missing when there is none; the toolkit's error number, above 0. The packet is the
    // file's own, without what the toolkit makes of it.
    int read(XmpMeta *meta, QByteArray *packet = nullptr);

    // The same, but values that only stand elsewhere in the file count as XMP, too.
    bool readForWriting(XmpMeta *meta);

private:
    bool isOpen() const;
    std::optional<QByteArray> packet() const; // as it stands in the file; empty without XMP
    QByteArray hiddenPacket() const; // where the toolkit finds none
    bool readAll(XmpMeta *meta, const QByteArray &packet) const;

    QString m_path;
    _XmpFile *m_file = nullptr;
};

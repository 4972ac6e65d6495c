#pragma once

#include <QByteArray>
#include <optional>

// Extended attributes, never through a link, and what a Mac left beside a file.
namespace platform {
std::optional<QByteArray> readAttribute(const QByteArray &path, const QByteArray &name);
int writeAttribute(const QByteArray &path, const QByteArray &name, const QByteArray &value);
int removeAttribute(const QByteArray &path, const QByteArray &name);

struct TypeAndCreator {
    quint32 type = 0;
    quint32 creator = 0;
    quint16 flags = 0;
};
std::optional<TypeAndCreator> fileTypeAndCreator(const QByteArray &path);
std::optional<QByteArray> resourceFork(const QByteArray &path);
}

#pragma once

#include "helper/archives/inputfile.h"

// An image of a CD, DVD or Blu-ray.
class DiscImage {
public:
    static constexpr quint64 sectorSize = 2048;

    explicit DiscImage(const QString &path);

    int error() const { return m_file.error(); }
    quint64 size() const { return m_file.size(); }
    QByteArray read(quint64 position, quint64 length); // returns fewer bytes at the end of the disc

private:
    InputFile m_file;
};

#pragma once

#include <QByteArray>
#include <QString>

// A regular file, open for reading as long as this object exists.
class InputFile {
public:
    explicit InputFile(const QString &path, bool followsLinks = true);
    ~InputFile();
    InputFile(const InputFile &) = delete;

    int error() const { return m_error; } // errno from opening the file, or from the last failed read
    quint64 size() const { return m_size; }
    QByteArray read(quint64 offset, quint64 length); // returns fewer bytes at the end of the file

private:
    int m_file = -1;
    int m_error = 0;
    quint64 m_size = 0;
};

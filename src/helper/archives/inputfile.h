#pragma once

#include <QByteArray>
#include <QString>

// A regular file that is open for reading while this lives.
class InputFile {
public:
    explicit InputFile(const QString &path, bool followsLinks = true);
    ~InputFile();
    InputFile(const InputFile &) = delete;

    int error() const { return m_error; } // errno of opening, or of the last read that failed
    quint64 size() const { return m_size; }
    QByteArray read(quint64 offset, quint64 length); // less where the file ends

private:
    int m_file = -1;
    int m_error = 0;
    quint64 m_size = 0;
};

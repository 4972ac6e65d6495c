#pragma once

#include "core/base/results.h"
#include "platform/files/unfinished.h"

#include <QByteArrayView>
#include <QCryptographicHash>
#include <QString>
#include <functional>

// A file that is being downloaded into a folder that people chose. It has a hidden name until it is complete,
// and is deleted unless keepAs() succeeds.
class ArrivingFile {
public:
    explicit ArrivingFile(const QString &folder);
    ~ArrivingFile();
    ArrivingFile(const ArrivingFile &) = delete;

    void beginAnew(); // discards everything received so far
    bool add(QByteArrayView bytes); // false after an error
    int error() const { return m_error; } // 0, or the reason why the file can't be written
    quint64 size() const { return m_size; }
    QByteArray sha1() const; // 40 lowercase hexadecimal digits

    // Gives the complete file this name. If the name is taken, adds the first free number instead of
    // overwriting anything.
    Result keepAs(const QString &name);
    // If 0, the current time.
    void setModified(qint64 millisecondsSince1970) { m_modified = millisecondsSince1970; }

    std::function<void(quint64 size)> grows = [](quint64) {};
    std::function<void(quint64 position, QByteArrayView)> arrives = [](quint64, QByteArrayView) {};

private:
    QByteArray m_folder;
    platform::UnfinishedFile m_unfinished;
    QByteArray m_path;
    int m_file = -1;
    int m_error = 0;
    quint64 m_size = 0;
    qint64 m_modified = 0;
    QCryptographicHash m_sha1{QCryptographicHash::Sha1};
};

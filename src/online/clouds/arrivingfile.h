#pragma once

#include "core/base/results.h"
#include "platform/unfinished.h"

#include <QByteArrayView>
#include <QCryptographicHash>
#include <QString>
#include <functional>

// A file on its way into one of people's folders. It has a hidden name until it is whole; unless it is kept,
// nothing is left of it.
class ArrivingFile {
public:
    explicit ArrivingFile(const QString &folder);
    ~ArrivingFile();
    ArrivingFile(const ArrivingFile &) = delete;

    void beginAnew(); // what has come so far does not count
    bool add(QByteArrayView bytes); // false after an error
    int error() const { return m_error; } // 0, or why it cannot be written
    quint64 size() const { return m_size; }
    QByteArray sha1() const; // 40 small hexadecimal digits

    // Under this name, or with the first number that is free: nothing that is there is overwritten.
    Result keepAs(const QString &name);
    void setModified(qint64 millisecondsSince1970) { m_modified = millisecondsSince1970; } // 0: now

    std::function<void(quint64 size)> grows = [](quint64) {};
    std::function<void(quint64 position, QByteArrayView)> arrives = [](quint64, QByteArrayView) {};

private:
    QByteArray m_folder;
    const platform::UnfinishedFile m_unfinished;
    QByteArray m_path;
    int m_file = -1;
    int m_error = 0;
    quint64 m_size = 0;
    qint64 m_modified = 0;
    QCryptographicHash m_sha1{QCryptographicHash::Sha1};
};

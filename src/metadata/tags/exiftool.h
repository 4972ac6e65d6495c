#pragma once

#include "core/files/temporaryfolder.h"

#include <QByteArray>
#include <QJsonObject>
#include <QStringList>
#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace platform {
class ChildProcess;
}

// Runs exiftool. Because exiftool takes a tenth of a second to start, its processes stay alive, answer one
// question after the other, and end with the program. There are at most as many processes as cores, and a new
// one starts only if all others are busy.
class ExifTool {
public:
    static ExifTool &singleton();
    static bool isInstalled();
    // `longestAnswerMs` is the time limit for an answer. It grows with each megabyte of the file.
    ExifTool(const QString &program, int longestAnswerMs);
    ~ExifTool();

    struct Answer {
        int status = -1; // exiftool's exit status: 0 is success, -1 means no answer
        QByteArray output;
        QByteArray errors; // errors and warnings, one per line
    };
    // Each option is one argument without line breaks. The file must exist; its path is added at the end.
    Answer ask(const QStringList &options, const QString &path);

    // Returns all tags of a file as "Group:Tag", with numbers as numbers. Binary values are only mentioned.
    // Empty if exiftool is missing or cannot read the file.
    QJsonObject tags(const QString &path);
    // Returns one value, binary or text, such as "PreviewIFD:PreviewImage"; null if there is none.
    QByteArray value(const QString &path, const QString &tag);

private:
    using Process = std::unique_ptr<platform::ChildProcess>;
    Process takeProcess();
    void giveBack(Process process);

    const QString m_program;
    const int m_longestAnswerMs;
    std::mutex m_mutex;
    std::condition_variable m_oneIsFree;
    std::vector<Process> m_idle; // the last one is used next, so that the others can stay idle
    size_t m_busy = 0;
    std::atomic<quint32> m_question;
};

// Encodes a value with entities for an option such as "-XMP-dc:Title=". With the option "-E" before it,
// exiftool then takes the value literally, including line breaks, "$" and spaces.
QString exifToolEntities(const QString &value);

// Makes a path safe for options such as "-o", "-TagsFromFile" or "-ThumbnailImage<=", where exiftool would
// expand "%" and a line break would end the option. If necessary, it makes a temporary link with a harmless
// name, which exists as long as this object.
class ExifToolPath {
public:
    explicit ExifToolPath(const QString &path);
    const QString &path() const { return m_path; } // null if the link could not be made

private:
    std::optional<TemporaryFolder> m_folder;
    QString m_path;
};

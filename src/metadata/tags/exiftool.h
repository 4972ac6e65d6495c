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

// Runs exiftool. It takes a tenth of a second to start, so its processes answer one question after the
// other and end with the program. As many questions are answered at once as there are cores; a process is
// started only when all others are busy.
class ExifTool {
public:
    static ExifTool &singleton();
    static bool isInstalled();
    // How long an answer may take; each megabyte of the file adds to it.
    ExifTool(const QString &program, int longestAnswerMs);
    ~ExifTool();

    struct Answer {
        int status = -1; // exiftool's: 0 is success, -1 no answer
        QByteArray output;
        QByteArray errors; // its errors and warnings, a line each
    };
    // Options are one argument each, without line breaks. The file must exist; it comes last.
    Answer ask(const QStringList &options, const QString &path);

    // Every tag of a file as "Group:Tag", numbers as numbers; what is binary is only named. Empty when the
    // tool is missing or knows nothing of the file.
    QJsonObject tags(const QString &path);
    // One value, binary or text, such as "PreviewIFD:PreviewImage"; null when there is none.
    QByteArray value(const QString &path, const QString &tag);

private:
    using Process = std::unique_ptr<platform::ChildProcess>;
    Process takeProcess();
    void giveBack(Process process);

    const QString m_program;
    const int m_longestAnswerMs;
    std::mutex m_mutex;
    std::condition_variable m_oneIsFree;
    std::vector<Process> m_idle; // the last one is the next to work, so that the others may sleep
    size_t m_busy = 0;
    std::atomic<quint32> m_question;
};

// A value for an option such as "-XMP-dc:Title=", as entities: exiftool takes it as it is, line breaks, "$"
// and blanks included, when the option "-E" stands before it.
QString exifToolEntities(const QString &value);

// For a path within an option, such as "-o", "-TagsFromFile" or "-ThumbnailImage<=": there exiftool would
// expand "%", and a line break would end the option. Such a file or folder is reached through a link with a
// harmless name, for as long as this lives.
class ExifToolPath {
public:
    explicit ExifToolPath(const QString &path);
    const QString &path() const { return m_path; } // null when there can be no link

private:
    std::optional<TemporaryFolder> m_folder;
    QString m_path;
};

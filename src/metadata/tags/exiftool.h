#pragma once

#include <QByteArray>
#include <QJsonObject>
#include <QStringList>
#include <memory>
#include <mutex>

namespace platform {
class ChildProcess;
}

// Runs exiftool. It takes a tenth of a second to start, so one process answers all
// questions of a run and ends with the program. Threads wait for each other.
class ExifTool {
public:
    static ExifTool &singleton();
    static bool isInstalled();
    ExifTool(const QString &program, int longestAnswerMs);
    ~ExifTool();

    struct Answer {
        int status = -1; // exiftool's: 0 is success, -1 no answer
        QByteArray output;
    };
    // Options are one argument each, without line breaks.
    Answer ask(const QStringList &options, const QString &path);

    // Every tag of a file as "Group:Tag", numbers as numbers; what is binary is only named. Empty when the
    // tool is missing or knows nothing of the file.
    QJsonObject tags(const QString &path);
    // One value, binary or text, such as "PreviewIFD:PreviewImage"; null when there is none.
    QByteArray value(const QString &path, const QString &tag);

private:
    bool send(const QByteArray &question);
    Answer receive(const QByteArray &number);

    const QString m_program;
    const int m_longestAnswerMs;
    std::mutex m_mutex;
    std::unique_ptr<platform::ChildProcess> m_tool;
    quint32 m_question;
};

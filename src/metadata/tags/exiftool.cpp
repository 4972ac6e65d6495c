#include "metadata/tags/exiftool.h"

#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "platform/childprocess.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRandomGenerator>

using platform::ChildProcess;

static constexpr qsizetype largestAnswer = 256 << 20;

static QString installedProgram()
{
    static const QString path = platform::findProgram("exiftool");
    return path;
}

// exiftool would go through a whole folder, and wait for a pipe.
static bool isReadableFile(const QString &path)
{
    int file;
    return feOpenExistingFilePath(path, &file, false) == 0 && feCloseFile(file) == 0;
}

// Answers end with a number that no file can know.
ExifTool::ExifTool(const QString &program, int longestAnswerMs)
    : m_program(program)
    , m_longestAnswerMs(longestAnswerMs)
    , m_question(QRandomGenerator::system()->generate())
{
}

ExifTool::~ExifTool() = default;

ExifTool &ExifTool::singleton()
{
    constexpr int longestAnswerMs = 60'000;
    static ExifTool tool(installedProgram(), longestAnswerMs);
    return tool;
}

bool ExifTool::isInstalled()
{
    return !installedProgram().isNull();
}

bool ExifTool::send(const QByteArray &question)
{
    if (!m_tool || !m_tool->running()) {
        m_tool = ChildProcess::start(m_program, {"-stay_open", "True", "-@", "-"},
            ChildProcess::Input | ChildProcess::Output | ChildProcess::NoErrors);
    }
    return m_tool && m_tool->write(question, m_longestAnswerMs) == 0;
}

// exiftool's output comes first, then the question's number with exiftool's status, then the number again.
ExifTool::Answer ExifTool::receive(const QByteArray &number)
{
    const QByteArray statusMark = number + ':', end = "\n{ready" + number + "}\n";
    const QDeadlineTimer deadline(m_longestAnswerMs);
    QByteArray bytes, buffer(64 << 10, Qt::Uninitialized);
    while (!bytes.endsWith(end)) {
        // Waits for one byte, and takes all that have come with it.
        qsizetype first = 0, more = 0;
        const int error = m_tool->read(buffer.data(), 1, &first, int(deadline.remainingTime()));
        if (error || bytes.size() > largestAnswer)
            return {};
        m_tool->read(buffer.data() + 1, buffer.size() - 1, &more, 0);
        bytes.append(buffer.constData(), first + more);
    }
    bytes.chop(end.size());
    const qsizetype mark = bytes.lastIndexOf(statusMark);
    if (mark < 0)
        return {};
    const auto status = leadingNumber(QString::fromLatin1(bytes.sliced(mark + statusMark.size())));
    return {int(status.value_or(-1)), bytes.first(mark)};
}

ExifTool::Answer ExifTool::ask(const QStringList &options, const QString &path)
{
    if (m_program.isNull() || !isReadableFile(path))
        return {};
    // A whole path is never an option or a comment, and exiftool may have started in another folder.
    const QString file = path.startsWith('/') ? path : QDir::currentPath() + '/' + path;
    // Arguments are lines: a name with a line break would bring some of its own.
    if (file.contains('\n') || file.contains('\r')) {
        const platform::ChildResult result =
            platform::runChild(m_program, options + QStringList{file}, m_longestAnswerMs, largestAnswer);
        return {result.exitCode, result.output};
    }
    const std::lock_guard lock(m_mutex);
    const QByteArray number = QByteArray::number(++m_question);
    const QByteArray question = options.join('\n').toUtf8() + '\n' + fileSystemPath(file) + "\n-echo3\n"
        + number + ":${status}\n-execute" + number + '\n';
    Answer answer;
    if (send(question))
        answer = receive(number);
    // What is left of an answer that came late or not whole would be taken for the next one.
    if (answer.status < 0)
        m_tool.reset();
    return answer;
}

QJsonObject ExifTool::tags(const QString &path)
{
    const QByteArray json = ask({"-json", "-n", "-G1", "-m", "-api", "largefilesupport=1"}, path).output;
    return QJsonDocument::fromJson(json).array().at(0).toObject();
}

QByteArray ExifTool::value(const QString &path, const QString &tag)
{
    const QByteArray value = ask({"-b", "-m", '-' + tag}, path).output;
    return value.isEmpty() ? QByteArray() : value;
}

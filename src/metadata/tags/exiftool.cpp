#include "metadata/tags/exiftool.h"

#include "core/files/bundledfile.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "platform/files/files.h"
#include "platform/system/childprocess.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRandomGenerator>
#include <thread>

using platform::ChildProcess;

static constexpr qsizetype largestAnswer = 256 << 20;

static QString installedProgram()
{
    static const QString path = platform::findProgram("exiftool");
    return path;
}

// exiftool would read all files of a folder, and a named pipe would block it.
static bool isReadableFile(const QString &path)
{
    int file;
    return feOpenExistingFilePath(path, &file, false) == 0 && feCloseFile(file) == 0;
}

static QStringList commonOptions()
{
    static const QString config = bundledFilePath("exiftool.config");
    return config.isNull() ? QStringList() : QStringList{"-config", config}; // must be the first option
}

// Returns the extra time that exiftool may need to read and write a file on a slow network share.
static int extraTimeFor(const QByteArray &file)
{
    constexpr quint64 bytesEachMs = 5000;
    constexpr quint64 longestMs = 24 * 3600 * 1000;
    platform::FileId id;
    return platform::fileId(file, &id, true) == 0 ? int(qMin(id.size / bytesEachMs, longestMs)) : 0;
}

// Each answer ends with the number of its question. It starts at random, so that no file can contain it to
// fake an answer.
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

// Waits until a process is available. Null if exiftool cannot be started.
ExifTool::Process ExifTool::takeProcess()
{
    static const size_t most = std::max(1u, std::thread::hardware_concurrency());
    std::unique_lock lock(m_mutex);
    m_oneIsFree.wait(lock, [this] { return m_busy < most; });
    ++m_busy;
    while (!m_idle.empty()) {
        Process process = std::move(m_idle.back());
        m_idle.pop_back();
        if (process->running())
            return process;
    }
    lock.unlock();
    return ChildProcess::start(m_program, commonOptions() + QStringList{"-stay_open", "True", "-@", "-"},
        ChildProcess::Input | ChildProcess::Output | ChildProcess::Errors | ChildProcess::Offline);
}

void ExifTool::giveBack(Process process)
{
    const std::lock_guard lock(m_mutex);
    --m_busy;
    if (process)
        m_idle.push_back(std::move(process));
    m_oneIsFree.notify_one();
}

// The output consists of exiftool's answer, the question's number with exiftool's exit status, and the number
// again. The error output ends with the number, too.
static ExifTool::Answer receive(ChildProcess &tool, const QByteArray &number, const QDeadlineTimer &deadline)
{
    const QByteArray statusMark = number + ':', end = "\n{ready" + number + "}\n", errorsEnd = number + '\n';
    ExifTool::Answer answer;
    while (!answer.output.endsWith(end) || !answer.errors.endsWith(errorsEnd)) {
        if (tool.readBoth(&answer.output, &answer.errors, int(deadline.remainingTime()))
            || answer.output.size() + answer.errors.size() > largestAnswer)
            return {};
    }
    answer.errors.chop(errorsEnd.size());
    const qsizetype mark = answer.output.lastIndexOf(statusMark);
    const auto status = leadingNumber(QString::fromLatin1(answer.output.mid(mark + statusMark.size(), 10)));
    if (mark < 0 || !status)
        return {};
    answer.status = int(*status);
    answer.output.truncate(mark);
    return answer;
}

ExifTool::Answer ExifTool::ask(const QStringList &options, const QString &path)
{
    if (m_program.isNull() || !isReadableFile(path))
        return {};
    // An absolute path can't be mistaken for an option or a comment. Also, exiftool may run in another
    // folder.
    const QString file = path.startsWith('/') ? path : QDir::currentPath() + '/' + path;
    const QStringList allOptions = QStringList{"-api", "largefilesupport=1"} + options;
    const int longestMs = m_longestAnswerMs + extraTimeFor(fileSystemPath(file));
    // exiftool reads one argument per line, so a name with a line break could add arguments. Run it
    // separately for such files.
    if (file.contains('\n') || file.contains('\r')) {
        const platform::ChildResult result = platform::runOffline(
            m_program, commonOptions() + allOptions + QStringList{file}, longestMs, largestAnswer);
        return {result.exitCode, result.output, result.errors};
    }
    Process tool = takeProcess();
    const QByteArray number = QByteArray::number(++m_question);
    const QByteArray question = allOptions.join('\n').toUtf8() + '\n' + fileSystemPath(file) + "\n-echo3\n"
        + number + ":${status}\n-echo4\n" + number + "\n-execute" + number + '\n';
    const QDeadlineTimer deadline(longestMs);
    Answer answer;
    if (tool && tool->write(question, longestMs) == 0)
        answer = receive(*tool, number, deadline);
    // Otherwise, the rest of a late or incomplete answer would be mistaken for the next one.
    if (answer.status < 0)
        tool.reset();
    giveBack(std::move(tool));
    return answer;
}

QJsonObject ExifTool::tags(const QString &path)
{
    const QByteArray json = ask({"-json", "-n", "-G1", "-m"}, path).output;
    return QJsonDocument::fromJson(json).array().at(0).toObject();
}

QByteArray ExifTool::value(const QString &path, const QString &tag)
{
    const QByteArray value = ask({"-b", "-m", '-' + tag}, path).output;
    return value.isEmpty() ? QByteArray() : value;
}

QString exifToolEntities(const QString &value)
{
    QString entities;
    for (const char32_t sign : value.toUcs4()) {
        const bool isPlain =
            sign < 128 && (std::isalnum(int(sign)) || sign == '.' || sign == ':' || sign == '/');
        entities += isPlain ? QString(QChar(char16_t(sign))) : "&#" + QString::number(sign) + ';';
    }
    return entities;
}

ExifToolPath::ExifToolPath(const QString &path)
{
    if (!path.contains('%') && !path.contains('\n') && !path.contains('\r')) {
        m_path = path;
        return;
    }
    m_folder.emplace();
    const QString link = m_folder->path() + "/link";
    const QString target = QFileInfo(path).absoluteFilePath();
    if (!m_folder->path().isNull() && platform::makeLink(fileSystemPath(target), fileSystemPath(link)) == 0)
        m_path = link;
}

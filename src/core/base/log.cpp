#include "core/base/log.h"

#include "core/base/localeformats.h"
#include "core/base/logrotation.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/formats/zipfile.h"
#include "platform/system/machine.h"

#include <QDateTime>
#include <QDir>
#include <QLocale>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QThreadPool>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <mutex>

// The log accesses its file directly. The functions in core/files/ write to the log, so using them here would
// lead to a deadlock.

namespace {
constexpr quint64 largestLog = 100'000'000;

std::atomic<bool> active = false;
std::atomic<bool> rotates = true;
std::mutex fileMutex; // appending, checking the size and renaming the file must be one step

void writeToStandardError(const QString &message)
{
    const QByteArray line = message.toUtf8() + '\n';
    std::fwrite(line.constData(), 1, size_t(line.size()), stderr);
}

QString timeStamp()
{
    const QLocale locale = QLocale::system();
    static const QString format = mediumDateFormat(locale) + ' ' + timeFormat(locale, QLocale::LongFormat);
    return locale.toString(QDateTime::currentDateTime(), format);
}

bool appendToFile(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    return file.open(QFile::Append | QFile::Unbuffered) && file.write(bytes) == bytes.size();
}

// Call this with the mutex locked. Returns the path of the log file, which begins with a header. Null if
// there is no data folder.
QString logFile()
{
    static QString path;
    const bool isFirstLookUp = path.isNull();
    if (isFirstLookUp) {
        const QString folder = tavLogAppSupportFolderPath();
        if (folder.isNull())
            return {};
        path = folder + "/Tavrolind.log.txt";
    }
    const QFileInfo file(path);
    if (!file.exists() || (isFirstLookUp && file.size() == 0))
        appendToFile(path, tavLogStatisticsString().toUtf8());
    return path;
}

void packInBackground(const QString &text, const QString &archive)
{
    QThreadPool::globalInstance()->start([text, archive] {
        if (compressToZIPFile(text, archive, true) != Result::Ok)
            writeToStandardError("damn!");
    });
}

// Call this with the mutex locked. Copies and empties the log, because running helpers can write only to this
// file and not to a new one. Never replaces an older log of the same minute; the log then grows a little
// longer.
void moveAside(const QString &path)
{
    const QString now = QDateTime::currentDateTime().toString("yyyy-M-d.H-m");
    const QString base = QFileInfo(path).path() + "/Tavrolind.log." + now;
    if (QFileInfo::exists(base + ".zip") || !QFile::copy(path, base + ".txt") || !QFile::resize(path, 0))
        return;
    appendToFile(path, tavLogStatisticsString().toUtf8());
    packInBackground(base + ".txt", base + ".zip");
}

void appendLine(const QString &message)
{
    tavLogAppendStringToLogFile(timeStamp() + " - " + message + '\n');
}
}

void TavLog(const QString &message)
{
    writeToStandardError(message);
    if (active)
        appendLine(message);
}

void TavForceLog(const QString &message)
{
    writeToStandardError(message);
    appendLine(message);
}

void TavDebugLog(const QString &) { }

void debugLogCFString(const QString &text, const QString &label, int number)
{
    TavForceLog(label + "  " + QString::number(number) + "  " + text);
}

void tavLogSetActive(bool on)
{
    active = on;
}

void tavLogSetRotates(bool on)
{
    rotates = on;
}

QString tavLogAppSupportFolderPath()
{
    // Don't use a folder with the running program's name, because all our programs share this one.
    const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Tavrolind";
    std::error_code error;
    std::filesystem::create_directories(QFile::encodeName(path).toStdString(), error);
    if (error) {
        writeToStandardError(
            "error creating Tavrolind data folder: " + QString::fromLocal8Bit(error.message().c_str()));
        return {};
    }
    QDir(path).mkdir("PlugIns");
    return path;
}

QString tavLogFilePath()
{
    std::lock_guard lock(fileMutex);
    return logFile();
}

quint64 tavLogFileSize()
{
    return quint64(QFileInfo(tavLogFilePath()).size());
}

static QString architecture()
{
    const QString name = QSysInfo::buildCpuArchitecture();
    return name == "x86_64" ? "Intel64" : name;
}

QString tavLogStatisticsString()
{
    const platform::Machine machine = platform::thisMachine();
    QStringList lines = {"Tavrolind " TAVROLIND_VERSION "  (" + architecture() + ')', machine.system,
        machine.model, machine.processor};
    lines.removeAll(QString());
    QString processors = QString::number(machine.processors) + " CPUs";
    if (machine.megahertz > 0)
        processors += " with " + QString::number(machine.megahertz) + " MHz";
    lines << processors << "RAM: " + QString::number(machine.memory / 1'048'576) + " MB"
          << "Free space on / : " + QString::number(QStorageInfo::root().bytesAvailable() / 1'000'000)
            + " MB";
    return lines.join('\n') + "\n\n";
}

void tavLogAppendStringToLogFile(const QString &text)
{
    {
        std::lock_guard lock(fileMutex);
        const QString path = logFile();
        if (path.isNull() || !appendToFile(path, text.toUtf8()))
            return;
        if (rotates && quint64(QFileInfo(path).size()) > largestLog)
            moveAside(path);
    }
    Notifications::center().post(Notify::LogWritten);
}

void tavLogCompressLogFile()
{
    std::lock_guard lock(fileMutex);
    const QString path = logFile();
    if (!path.isNull())
        moveAside(path);
}

QString getMacHardwareModel()
{
    return platform::thisMachine().model;
}

QString tavLogGetCPUString()
{
    return platform::thisMachine().processor;
}

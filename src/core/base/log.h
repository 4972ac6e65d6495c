#pragma once

#include <QString>

// TavLog always writes to standard error, and to the log file if people have turned it on. TavForceLog always
// writes to both. Both take a finished text and can be called on any thread.
void TavLog(const QString &message);
void TavForceLog(const QString &message);
void TavDebugLog(const QString &message);
// Logs "label  number  text" with TavForceLog.
void debugLogCFString(const QString &text, const QString &label, int number);

// Until the preferences are loaded, TavLog writes to standard error only.
void tavLogSetActive(bool active);

QString tavLogAppSupportFolderPath(); // the application data folder, created if missing
QString tavLogFilePath();
QString tavLogStatisticsString();
quint64 tavLogFileSize();
void tavLogAppendStringToLogFile(const QString &text);
void tavLogCompressLogFile();
QString getMacHardwareModel();
QString tavLogGetCPUString();

#pragma once

#include <QString>

// TavLog always reaches the standard error stream, and the log file while people have switched it on;
// TavForceLog always reaches both. Both take a finished text and may be called on any thread.
void TavLog(const QString &message);
void TavForceLog(const QString &message);
void TavDebugLog(const QString &message);
// "label  number  text" through TavForceLog.
void debugLogCFString(const QString &text, const QString &label, int number);

// Until the preferences exist, TavLog reaches the standard error stream only.
void tavLogSetActive(bool active);

QString tavLogAppSupportFolderPath(); // the application data folder, made when missing
QString tavLogFilePath();
QString tavLogStatisticsString();
quint64 tavLogFileSize();
void tavLogAppendStringToLogFile(const QString &text);
void tavLogCompressLogFile();
QString getMacHardwareModel();
QString tavLogGetCPUString();

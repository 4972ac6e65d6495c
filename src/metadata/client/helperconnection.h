#pragma once

#include "platform/system/childprocess.h"

#include <QByteArray>
#include <chrono>
#include <functional>
#include <memory>

QString crashGuardCopyHelperAppPath(); // null if the helper is missing
// The folder for temporary files that all helpers share. Helpers can write nowhere else, so when one has to
// unpack files, make a folder for them in here. Null if the disk is full.
QString crashGuardTemporaryFolder();

// A connection to one helper process, through two pipes. It may move from thread to thread, but only one may
// use it at a time.
//
// After a failed or refused reply, the rest is never read: the helper ends, and the next request starts
// another. So a file never gets the results of the previous one.
class crashGuardBlock {
public:
    // These functions return 0, errno, or one of the Result::Helper... codes.
    using Seconds = std::chrono::seconds;

    explicit crashGuardBlock(std::function<bool()> userDidCancel, QString catalogedFolder = {});

    int send(const QByteArray &request);
    // Both wait until all bytes have arrived, up to the time limit.
    int waitForReply(char *bytes, qsizetype size, Seconds atMost);
    int readDataNonBlocking(quint32 size, QByteArray *data);

    Seconds timeOut() const { return m_timeOut; }
    bool userDidCancel() const { return m_userDidCancel && m_userDidCancel(); }
    bool isRunning() { return m_helper && m_helper->running(); }
    int failures() const { return m_failures; } // requests that failed and weren't canceled
    void launchHelperApp();
    void endHelper() { m_helper.reset(); }
    void setCatalogedFolder(const QString &folder); // ends the helper if the folder has changed

private:
    bool isReady();
    int fail(int error);

    std::function<bool()> m_userDidCancel;
    std::unique_ptr<platform::ChildProcess> m_helper;
    QString m_catalogedFolder;
    QString m_folder; // for the helper's temporary files
    Seconds m_timeOut{0};
    int m_failures = 0;
};

#pragma once

#include "platform/childprocess.h"

#include <QByteArray>
#include <chrono>
#include <functional>
#include <memory>

QString crashGuardCopyHelperAppPath(); // null when it is missing
// All helpers share it. They can write nowhere else, so what one of them is to unpack goes into a folder in
// there. Null when there is no room for it.
QString crashGuardTemporaryFolder();

// One connection: a helper process and the two pipes to it. It may be handed from thread to thread, as
// long as one at a time uses it.
//
// A failed or refused reply is never read on: its helper ends, and the next request starts another one. So
// no file ever gets what belongs to the one before.
class crashGuardBlock {
public:
    // Talking to it answers 0, errno, or one of the Result::Helper... names.
    using Seconds = std::chrono::seconds;

    explicit crashGuardBlock(std::function<bool()> userDidCancel, QString catalogedFolder = {});

    int send(const QByteArray &request);
    // Wait for all of it, at most that long.
    int waitForReply(char *bytes, qsizetype size, Seconds atMost);
    int readDataNonBlocking(quint32 size, QByteArray *data);

    Seconds timeOut() const { return m_timeOut; }
    bool userDidCancel() const { return m_userDidCancel && m_userDidCancel(); }
    bool isRunning() { return m_helper && m_helper->running(); }
    int failures() const { return m_failures; } // of requests, unless people cancelled them
    void launchHelperApp();
    void endHelper() { m_helper.reset(); }
    void setCatalogedFolder(const QString &folder); // another one ends the helper

private:
    bool isReady();
    int fail(int error);

    std::function<bool()> m_userDidCancel;
    std::unique_ptr<platform::ChildProcess> m_helper;
    QString m_catalogedFolder;
    QString m_folder; // that the helper was given for its temporary files
    Seconds m_timeOut{0};
    int m_failures = 0;
};

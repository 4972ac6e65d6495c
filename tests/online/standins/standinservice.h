/*
 * Starts a Python script as a child process, learns its port from the first line it prints and
 * talks to it over local HTTP. Orders and questions go to the same address and differ only in the
 * method. Both block until the answer is there, and a failure to start or to answer ends the whole
 * test program.
 */
#pragma once

#include "support/sourcefolder.h"

#include <QEventLoop>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QProcess>

// Runs one of the scripts in this folder, which imitates an online service and keeps real state. The script
// describes the orders that it accepts.
class StandInService {
public:
    explicit StandInService(const QString &script)
    {
        m_server.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_server.start("/usr/bin/python3", {sourceFolder() + "/tests/online/standins/" + script});
        // Waits for a complete line; it gives up after 30 seconds without output or when the
        // process ends.
        while (!m_server.canReadLine() && m_server.waitForReadyRead(30'000)) { }
        m_port = m_server.readLine().trimmed();
        if (m_port.isEmpty())
            qFatal("%s did not start", qPrintable(script));
    }
    ~StandInService()
    {
        m_server.closeWriteChannel();
        m_server.waitForFinished();
    }

    QString address() const { return "http://127.0.0.1:" + m_port; }
    void order(const QByteArray &json) { ask(json); }
    QJsonDocument calls() { return ask({}); } // those since the last call

private:
    QJsonDocument ask(const QByteArray &orders)
    {
        QNetworkAccessManager network;
        QNetworkRequest request(QUrl(address() + "/control"));
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        // Null orders mean GET, which is how calls() asks; anything else is sent with POST.
        const std::unique_ptr<QNetworkReply> reply(
            orders.isNull() ? network.get(request) : network.post(request, orders));
        QEventLoop answered;
        QObject::connect(reply.get(), &QNetworkReply::finished, &answered, &QEventLoop::quit);
        answered.exec();
        if (reply->error() != QNetworkReply::NoError)
            qFatal("the stand-in does not take %s", orders.constData());
        return QJsonDocument::fromJson(reply->readAll());
    }

    QProcess m_server;
    QString m_port;
};

#pragma once

#include <QStringList>
#include <QTcpServer>
#include <QTcpSocket>
#include <functional>
#include <gtest/gtest.h>
#include <ranges>

// A web server on this computer. `answer` gets the path and query of each request, and returns a complete
// HTTP reply. If it returns null, the server doesn't reply.
class StandInServer : public QTcpServer {
public:
    explicit StandInServer(std::function<QByteArray(const QByteArray &path)> answer)
    {
        EXPECT_TRUE(listen(QHostAddress::LocalHost));
        connect(this, &QTcpServer::newConnection, [=, this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [=, this, request = QByteArray()]() mutable {
                request += socket->readAll();
                if (!request.endsWith("\r\n\r\n"))
                    return;
                requests.append(withLowerCaseNames(request));
                const QByteArray reply = answer(request.split(' ').value(1));
                if (reply.isNull())
                    return;
                socket->write(reply);
                socket->disconnectFromHost();
            });
        });
    }

    QString address() const { return "http://127.0.0.1:" + QString::number(serverPort()); }

    static QByteArray page(const QByteArray &body, const QByteArray &status = "200 OK")
    {
        return "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: "
            + QByteArray::number(body.size()) + "\r\n\r\n" + body;
    }

    QByteArrayList requests; // complete, with their headers

private:
    // Servers ignore the case of headers' names, and each version of Qt has its own.
    static QByteArray withLowerCaseNames(const QByteArray &request)
    {
        QByteArrayList lines = request.split('\n');
        for (QByteArray &line : lines | std::views::drop(1)) {
            const qsizetype name = std::max(line.indexOf(':'), qsizetype(0));
            line = line.first(name).toLower() + line.sliced(name);
        }
        return lines.join('\n');
    }
};

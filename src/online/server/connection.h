#pragma once

#include "platform/netservice.h"

#include <QObject>
#include <QVariantMap>
#include <optional>

class Connection;
class QTcpSocket;

// Hears of a connection on the main thread, and may close it then, or delete it later.
class ConnectionDelegate {
public:
    virtual ~ConnectionDelegate() = default;
    virtual void connectionAttemptFailed(Connection &connection) = 0;
    virtual void connectionTerminated(Connection &connection) = 0; // by the other side, or for what it sent
    virtual void receivedNetworkPacket(const QVariantMap &packet, Connection &connection) = 0;
};

// Dictionaries to and from another computer. A packet is
//    0  i32  length of its body, little-endian
//    4       a keyed archive (core/formats/keyedarchive.h)
class Connection : public QObject {
public:
    static constexpr qint32 longestBody = 64 << 20;

    Connection(const QString &host, quint16 port, ConnectionDelegate &delegate);
    Connection(
        const platform::NetService &service, ConnectionDelegate &delegate); // which is looked for first
    Connection(qintptr connectedSocketHandle, ConnectionDelegate &delegate); // which it closes at its end
    ~Connection() override;

    bool connect(); // false: there is nothing to connect to
    void close(); // tells nobody
    bool sendNetworkPacket(const QVariantMap &packet); // false when it has no place in a packet

    // The next whole packet at the front of the bytes, if there is one; those that hold nothing are passed
    // over. An empty one means that a length is impossible, and whatever follows it has no meaning.
    static std::optional<QVariantMap> takePacket(QByteArray *incoming);

private:
    void resolve();
    void end();
    void readPackets();

    ConnectionDelegate &m_delegate;
    const platform::NetService m_service;
    QString m_host;
    quint16 m_port = 0;
    const qintptr m_handle = -1;
    QTcpSocket *m_socket = nullptr; // null while closed
    QByteArray m_incoming;
    bool m_wasOpen = false;
    quint32 m_attempt = 0; // an answer to an earlier one is late
};

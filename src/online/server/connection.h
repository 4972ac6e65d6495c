#pragma once

#include "platform/desktop/netservice.h"

#include <QObject>
#include <QVariantMap>
#include <optional>

class Connection;
class QTcpSocket;

// Receives events from a connection on the main thread. It may close the connection in these functions, but
// must delete it later.
class ConnectionDelegate {
public:
    virtual ~ConnectionDelegate() = default;
    virtual void connectionAttemptFailed(Connection &connection) = 0;
    // Closed by the other side, or because it sent invalid data.
    virtual void connectionTerminated(Connection &connection) = 0;
    virtual void receivedNetworkPacket(const QVariantMap &packet, Connection &connection) = 0;
};

// Exchanges dictionaries with another computer. A packet is
//    0  i32  length of its body, little-endian
//    4       a keyed archive (core/formats/keyedarchive.h)
class Connection : public QObject {
public:
    static constexpr qint32 longestBody = 64 << 20;

    Connection(const QString &host, quint16 port, ConnectionDelegate &delegate);
    Connection(
        // Finds the service's address first.
        const platform::NetService &service, ConnectionDelegate &delegate);
    Connection(qintptr connectedSocketHandle, ConnectionDelegate &delegate); // takes ownership of the socket
    ~Connection() override;

    bool connect(); // false if there is nothing to connect to
    void close(); // doesn't notify the delegate
    bool sendNetworkPacket(const QVariantMap &packet); // false if it doesn't fit into a packet

    // Removes the next complete packet from the start of the bytes, and returns it if there is one. Skips
    // packets without contents. Returns an empty packet if the length is invalid, in which case the remaining
    // bytes are useless.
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
    QTcpSocket *m_socket = nullptr; // null while the connection is closed
    QByteArray m_incoming;
    bool m_wasOpen = false;
    quint32 m_attempt = 0; // used to ignore late answers to earlier attempts
};

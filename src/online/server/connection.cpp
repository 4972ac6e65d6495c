#include "online/server/connection.h"

#include "core/base/bytes.h"
#include "core/formats/keyedarchive.h"

#include <QTcpSocket>

static constexpr qsizetype lengthWord = 4;

Connection::Connection(const QString &host, quint16 port, ConnectionDelegate &delegate)
    : m_delegate(delegate)
    , m_host(host)
    , m_port(port)
{
}

Connection::Connection(const platform::NetService &service, ConnectionDelegate &delegate)
    : m_delegate(delegate)
    , m_service(service)
{
}

Connection::Connection(qintptr connectedSocketHandle, ConnectionDelegate &delegate)
    : m_delegate(delegate)
    , m_handle(connectedSocketHandle)
{
}

Connection::~Connection()
{
    close();
}

bool Connection::connect()
{
    close();
    if (m_host.isEmpty() && !m_service.name.isEmpty()) {
        resolve();
        return true;
    }
    if (m_host.isEmpty() && m_handle < 0)
        return false;
    m_socket = new QTcpSocket(this);
    m_socket->setReadBufferSize(longestBody); // limits how much unread data can pile up
    if (m_host.isEmpty() && !m_socket->setSocketDescriptor(m_handle)) {
        close();
        return false;
    }
    m_wasOpen = m_host.isEmpty();
    QObject::connect(m_socket, &QTcpSocket::connected, this, [this] { m_wasOpen = true; });
    QObject::connect(m_socket, &QTcpSocket::readyRead, this, &Connection::readPackets);
    QObject::connect(m_socket, &QTcpSocket::errorOccurred, this, &Connection::end);
    if (!m_host.isEmpty())
        m_socket->connectToHost(m_host, m_port);
    return true;
}

void Connection::resolve()
{
    constexpr int timeLimitMs = 5000;
    platform::resolveNetService(
        m_service, timeLimitMs, this, [this, attempt = m_attempt](const QString &host, quint16 port) {
            if (attempt != m_attempt)
                return;
            m_host = host;
            m_port = port;
            if (host.isEmpty() || !connect())
                end();
        });
}

void Connection::close()
{
    ++m_attempt;
    m_incoming.clear();
    m_wasOpen = false;
    if (!m_socket)
        return;
    m_socket->disconnect(this);
    m_socket->abort();
    // Deleted later, because this may be called from one of its signals.
    std::exchange(m_socket, nullptr)->deleteLater();
}

void Connection::end()
{
    const bool wasOpen = m_wasOpen;
    close();
    if (wasOpen)
        m_delegate.connectionTerminated(*this);
    else
        m_delegate.connectionAttemptFailed(*this);
}

bool Connection::sendNetworkPacket(const QVariantMap &packet)
{
    const QByteArray body = writeKeyedArchive(packet);
    if (!m_socket || body.isEmpty() || body.size() > longestBody)
        return false;
    m_socket->write(ByteWriter().u32(quint32(body.size())).bytes(body).result());
    return true;
}

std::optional<QVariantMap> Connection::takePacket(QByteArray *incoming)
{
    while (incoming->size() >= lengthWord) {
        const qint32 length = ByteReader(*incoming, ByteReader::LittleEndian).i32();
        const bool isPossible = length >= 0 && length <= longestBody;
        if (!isPossible || incoming->size() < lengthWord + length)
            return isPossible ? std::nullopt : std::optional(QVariantMap());
        const QVariant packet = readKeyedArchive(QByteArrayView(*incoming).sliced(lengthWord, length));
        incoming->remove(0, lengthWord + length);
        if (const QVariantMap values = packet.toMap(); !values.isEmpty())
            return values;
    }
    return {};
}

void Connection::readPackets()
{
    m_incoming += m_socket->readAll();
    while (const auto packet = takePacket(&m_incoming)) {
        if (packet->isEmpty())
            return end();
        m_delegate.receivedNetworkPacket(*packet, *this); // this may close the connection
    }
}

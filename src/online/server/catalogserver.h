#pragma once

#include "core/preferences/pref.h"
#include "online/server/connection.h"

namespace Prefs {
inline const Pref<bool> catalogServer{"tavCatServer", false};
}

// Meant to send the database's catalog files to a companion on another computer. It answers packets that
// arrive through a Connection, but nothing listens for connections yet.
class VXCatalogServerEngine : public QObject, public ConnectionDelegate {
public:
    VXCatalogServerEngine(); // turns itself on and off with the preference

    // {"catList"} requests a list of the files in the database folder, {"file": name} one of these files. The
    // answer to any other request is empty.
    static QVariantMap answerTo(const QVariantMap &request, const QString &databaseFolder);

    void connectionAttemptFailed(Connection &connection) override;
    void connectionTerminated(Connection &connection) override;
    void receivedNetworkPacket(const QVariantMap &packet, Connection &connection) override;
};

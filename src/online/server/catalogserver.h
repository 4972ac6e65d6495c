#pragma once

#include "core/preferences/pref.h"
#include "online/server/connection.h"

namespace Prefs {
inline const Pref<bool> catalogServer{"tavCatServer", false};
}

// Would give the catalogue files of the database to a companion on another computer. It answers whatever
// packets a Connection brings, but nothing listens for connections yet.
class VXCatalogServerEngine : public QObject, public ConnectionDelegate {
public:
    VXCatalogServerEngine(); // follows the preference

    // {"catList"} asks for a list of what lies in the database folder, {"file": name} for one file of it.
    // Other requests have no answer, which is empty.
    static QVariantMap answerTo(const QVariantMap &request, const QString &databaseFolder);

    void connectionAttemptFailed(Connection &connection) override;
    void connectionTerminated(Connection &connection) override;
    void receivedNetworkPacket(const QVariantMap &packet, Connection &connection) override;
};

#pragma once

#include <QString>

// The name on the session bus under which Tavrolind finds Skelmar, the search in the desktop's panel.
// Skelmar's desktop entries have the same name.
namespace StatusBar {
inline const QString Service = "de.kestrovel.tavrolind.statusBar"; // also the interface of its object
inline const QString Path = "/de/kestrovel/tavrolind/statusBar";
}

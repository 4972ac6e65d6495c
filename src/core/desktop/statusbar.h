#pragma once

#include <QString>

// Where Tavrolind finds Skelmar, the search in the desktop's panel, on the session bus. Its desktop entries
// bear the same name.
namespace StatusBar {
inline const QString Service = "de.kestrovel.tavrolind.statusBar"; // and the interface of its object
inline const QString Path = "/de/kestrovel/tavrolind/statusBar";
}

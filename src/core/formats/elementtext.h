#pragma once

#include <QString>

class QXmlStreamReader;

// The text of the element that has just started, with that of all elements in it. Qt's own function calls
// itself for each level, so that a small hostile file ends the program.
QString readWholeElementText(QXmlStreamReader &xml);

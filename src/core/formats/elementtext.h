#pragma once

#include <QString>

class QXmlStreamReader;

// The text of the element that has just started, including the text of all elements in it. Don't use Qt's own
// function: it calls itself for each level, so a small malicious file could overflow the stack.
QString readWholeElementText(QXmlStreamReader &xml);

#pragma once

class QAbstractScrollArea;

// Gives the area scroll bars in the colours of the scheme: a slim round knob on the area's own background,
// without arrows. They follow a change of scheme by themselves. The program's style does it for every area.
void useColorScrollers(QAbstractScrollArea *area);

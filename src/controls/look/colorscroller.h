#pragma once

class QAbstractScrollArea;

// Gives the area scroll bars in the colours of the scheme: a slim round knob on the area's own background,
// without arrows. They follow a change of scheme by themselves.
void useColorScrollers(QAbstractScrollArea *area);

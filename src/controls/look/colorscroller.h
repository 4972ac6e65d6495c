#pragma once

class QAbstractScrollArea;

// Gives the area scroll bars in the colors of the color scheme: a slim rounded handle on the area's own
// background, without arrows. They update when the scheme changes. The program's style calls this for every
// scroll area.
void useColorScrollers(QAbstractScrollArea *area);

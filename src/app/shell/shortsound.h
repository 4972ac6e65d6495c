#pragma once

#include "core/feedback/sounds.h"

#include <QLibrary>

// Plays the short sound, when people have switched that on. Qt's multimedia library brings some twenty others
// with it, so it is loaded, through app/sound/player.cpp, only when the first sound is due.
class ShortSound : public Sounds {
public:
    void playShortSound() override;

private:
    QLibrary m_player;
};

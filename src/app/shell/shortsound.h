#pragma once

#include "core/feedback/sounds.h"

#include <QLibrary>

// Plays a short sound if people have turned that on. Qt's multimedia library loads about twenty others, so
// app/sound/player.cpp is a module that is loaded only when the first sound is played.
class ShortSound : public Sounds {
public:
    void playShortSound() override;

private:
    QLibrary m_player;
};

#pragma once

#include "controls/players/playerbar.h"

class QLabel;
class QMenu;

// The control bar below a video or song. It also shows the time, the volume and a menu of commands, if there
// are any. All players use the same volume.
class FilmBar : public PlayerBar {
public:
    FilmBar(MediaPlayer &player, QMenu *commands, QWidget *parent);

    static double storedVolume(); // from 0 to 1
    static void stepVolume(bool isLouder);

protected:
    void showState(const MediaPlayer &player) override;

private:
    QLabel *m_text;
};

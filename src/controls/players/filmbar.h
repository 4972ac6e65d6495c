#pragma once

#include "controls/players/playerbar.h"

class QLabel;
class QMenu;

// The bar below a film or song: also its time, its volume and its commands, if any. All have one volume.
class FilmBar : public PlayerBar {
public:
    FilmBar(MediaPlayer &player, QMenu *commands, QWidget *parent);

    static double storedVolume(); // up to 1
    static void stepVolume(bool isLouder);

protected:
    void showState(const MediaPlayer &player) override;

private:
    QLabel *m_text;
};

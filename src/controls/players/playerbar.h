#pragma once

#include <QWidget>
#include <functional>

class KVColorButton;
class MediaPlayer;
class QHBoxLayout;
class QSlider;

// A play and pause button and a slider for the position.
class PlayerBar : public QWidget {
public:
    explicit PlayerBar(QWidget *parent = nullptr);

    std::function<void()> playPause;
    void follow(MediaPlayer *player); // shows the state of this player until it ends

protected:
    // Lets subclasses add controls at the right end.
    QHBoxLayout *row() const { return m_row; }
    virtual void showState(const MediaPlayer &player);

private:
    QHBoxLayout *m_row;
    KVColorButton *m_button;
    QSlider *m_time;
    bool m_showsPause = false;
};

#pragma once

#include <QWidget>
#include <functional>

class KVColorButton;
class MediaPlayer;
class QHBoxLayout;
class QSlider;

// A button that plays and pauses, and a slider for the time.
class PlayerBar : public QWidget {
public:
    explicit PlayerBar(QWidget *parent = nullptr);

    std::function<void()> playPause;
    void follow(MediaPlayer *player); // to its end

protected:
    // To add to it at its right end.
    QHBoxLayout *row() const { return m_row; }
    virtual void showState(const MediaPlayer &player);

private:
    QHBoxLayout *m_row;
    KVColorButton *m_button;
    QSlider *m_time;
    bool m_showsPause = false;
};

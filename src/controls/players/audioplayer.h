#pragma once

#include "controls/players/playerbar.h"

// Plays the short preview of a song that a catalog stores. The player process starts when people first press
// Play, and ends when the view is deleted or gets another preview. The sound is never written to a file.
class KVAudioPlayerView : public PlayerBar {
public:
    explicit KVAudioPlayerView(QWidget *parent = nullptr);

    void setAudioData(const QByteArray &data); // does nothing if the data is the same
    void playerKeyPressed(); // starts or pauses playing
    bool isPlaying() const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QByteArray m_data;
    MediaPlayer *m_player = nullptr;
};

#pragma once

#include "controls/players/playerbar.h"

// Plays the short preview that a catalogue keeps of a song. Its player starts when people first play it, and
// ends with the view or the next preview. The sound never lies in a file.
class KVAudioPlayerView : public PlayerBar {
public:
    explicit KVAudioPlayerView(QWidget *parent = nullptr);

    void setAudioData(const QByteArray &data); // the same again changes nothing
    void playerKeyPressed(); // plays or pauses
    bool isPlaying() const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QByteArray m_data;
    MediaPlayer *m_player = nullptr;
};

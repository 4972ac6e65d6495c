/*
 * Plays a sound from memory with a single button. A press pauses or continues the player while it
 * is running; otherwise it replaces the player with a new one, which gets the stored data. Other
 * data deletes the player, so that the next press starts the new sound.
 */
#include "controls/players/audioplayer.h"

#include "controls/look/appearance.h"
#include "controls/players/mediaplayer.h"
#include "controls/players/players.texts.h"
#include "core/feedback/alerts.h"

#include <QPainter>

KVAudioPlayerView::KVAudioPlayerView(QWidget *parent)
    : PlayerBar(parent)
{
    playPause = [this] { playerKeyPressed(); };
}

void KVAudioPlayerView::setAudioData(const QByteArray &data)
{
    if (data == m_data)
        return;
    m_data = data;
    delete std::exchange(m_player, nullptr);
    // A player that was never started has no sound and no position, so the bar shows nothing of
    // the old one.
    showState(MediaPlayer());
}

void KVAudioPlayerView::playerKeyPressed()
{
    if (m_player && m_player->isRunning())
        return m_player->playPause();
    delete m_player;
    m_player = new MediaPlayer(this);
    follow(m_player);
    connect(m_player, &MediaPlayer::ended, this, [](TextID reason) {
        if (reason)
            runAlert({Text::CannotBePlayed(Text::PreviewOfSong()), reason(), {}, AlertStyle::Critical});
    });
    m_player->playSound(m_data);
}

bool KVAudioPlayerView::isPlaying() const
{
    return m_player && m_player->isPlaying();
}

void KVAudioPlayerView::paintEvent(QPaintEvent *)
{
    constexpr double cornerRadius = 4;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(KVAppearance::singleton().controlBackgroundColor());
    painter.drawRoundedRect(rect(), cornerRadius, cornerRadius);
}

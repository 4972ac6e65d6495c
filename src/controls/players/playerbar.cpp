/*
 * Turns the player's change signals into the look of a button and a slider, and people's moves of
 * the slider into seeks. The slider counts whole milliseconds, while the player counts seconds as
 * doubles. A click only calls `playPause`, so the owner must set that function first: calling an
 * empty std::function throws.
 */
#include "controls/players/playerbar.h"

#include "controls/look/tintedicon.h"
#include "controls/players/mediaplayer.h"
#include "controls/players/players.texts.h"
#include "controls/widgets/colorbutton.h"

#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QSlider>

static constexpr int msInSecond = 1000;

PlayerBar::PlayerBar(QWidget *parent)
    : QWidget(parent)
    , m_row(new QHBoxLayout(this))
    , m_button(new KVColorButton("Play", Text::Play(), this))
    , m_time(new QSlider(Qt::Horizontal, this))
{
    m_row->setContentsMargins(4, 2, 8, 2);
    m_row->addWidget(m_button);
    m_row->addWidget(m_time, 1);
    connect(m_button, &QAbstractButton::clicked, this, [this] { playPause(); });
    m_time->setFocusPolicy(Qt::TabFocus);
    m_time->setAccessibleName(Text::PlayingTime());
    m_time->setSingleStep(msInSecond);
    // Stays disabled until `showState` sees a running player with a known duration.
    m_time->setEnabled(false);
}

void PlayerBar::follow(MediaPlayer *player)
{
    connect(player, &MediaPlayer::changed, this, [this, player] { showState(*player); });
    connect(m_time, &QSlider::valueChanged, player,
        [player](int time) { player->seek(double(time) / msInSecond); });
}

void PlayerBar::showState(const MediaPlayer &player)
{
    if (player.isPlaying() != m_showsPause) {
        m_showsPause = player.isPlaying();
        m_button->setIcon(tintedIcon(m_showsPause ? "Pause" : "Play"));
        m_button->setName(m_showsPause ? Text::Pause() : Text::Play());
    }
    // setMaximum and setValue can emit valueChanged, which `follow` connects to a seek. Unblocked,
    // normal progress would make the player seek to its own position.
    const QSignalBlocker notByPeople(m_time);
    const int duration = qRound(player.duration() * msInSecond);
    m_time->setEnabled(player.isRunning() && duration > 0);
    m_time->setMaximum(duration);
    m_time->setPageStep(qMax(msInSecond, duration / 10));
    // During a drag, the handle stays under the pointer.
    if (!m_time->isSliderDown())
        m_time->setValue(qRound(player.position() * msInSecond));
}

/*
 * Adds the time, a volume slider and a menu to the bar of a player. The volume goes in a circle:
 * the slider and stepVolume() write the preference, and each bar follows the preference to set its
 * slider and its player. This keeps several bars and players at the same volume without knowing
 * each other.
 */
#include "controls/players/filmbar.h"

#include "controls/look/tintedicon.h"
#include "controls/players/mediaplayer.h"
#include "controls/players/players.texts.h"
#include "controls/widgets/colorbutton.h"
#include "core/preferences/pref.h"
#include "core/text/textformats.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QSignalBlocker>
#include <QSlider>
#include <algorithm>

static const Pref<double> playerVolume{"mPlayerVolume", 1.0};

double FilmBar::storedVolume()
{
    // The preference can hold any number, but the players and the slider need one from 0 to 1.
    return std::clamp(playerVolume.get(), 0.0, 1.0);
}

void FilmBar::stepVolume(bool isLouder)
{
    constexpr double step = 0.05;
    // Near the end, the step gets shorter: 0.98 becomes 1, not 1.03.
    playerVolume.set(std::clamp(storedVolume() + (isLouder ? step : -step), 0.0, 1.0));
}

FilmBar::FilmBar(MediaPlayer &player, QMenu *commands, QWidget *parent)
    : PlayerBar(parent)
    , m_text(new QLabel(this))
{
    constexpr int iconSide = 16, widthOfVolume = 70, positions = 100;
    auto *icon = new QLabel(this);
    icon->setPixmap(tintedIcon("Volume").pixmap(iconSide));
    auto *volume = new QSlider(Qt::Horizontal, this);
    volume->setFixedWidth(widthOfVolume);
    volume->setFocusPolicy(Qt::TabFocus);
    volume->setAccessibleName(Text::PlayingVolume());
    volume->setToolTip(Text::PlayingVolume());
    volume->setRange(0, positions);
    for (QWidget *widget : QWidgetList{m_text, icon, volume})
        row()->addWidget(widget);
    if (commands) {
        auto *gear = new VXPopupButton("gear", Text::CommandsForFilm(), this);
        gear->setMenu(commands);
        row()->addWidget(gear);
    }

    playPause = [&player] { player.playPause(); };
    follow(&player);
    connect(volume, &QSlider::valueChanged, this,
        [](int position) { playerVolume.set(double(position) / positions); });
    playerVolume.follow(this, [&player, volume](double) {
        // Otherwise the slider would write its rounded position back: a stored 0.333 moves it to
        // 33, which would then be stored as 0.33.
        const QSignalBlocker notByPeople(volume);
        volume->setValue(qRound(storedVolume() * positions));
        player.setVolume(storedVolume());
    });
}

void FilmBar::showState(const MediaPlayer &player)
{
    PlayerBar::showState(player);
    const auto text = [&](double position) {
        return PMRStringMakeDurationString(quint32(position)) + " / "
            + PMRStringMakeDurationString(quint32(player.duration()));
    };
    // Reserves the width for the time at the end, so that the other controls don't move while the
    // position gets longer.
    m_text->setMinimumWidth(fontMetrics().horizontalAdvance(text(player.duration())));
    m_text->setText(text(player.position()));
}

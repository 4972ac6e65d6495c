#include "controls/players/mediaplayer.h"

#include "controls/look/appearance.h"
#include "controls/players/players.texts.h"

#include <QGuiApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSocketNotifier>
#include <QTimer>
#include <QWidget>
#include <algorithm>

// Refuses files that refer to other files or addresses, such as a playlist that is named like a video. The
// demuxer's offset makes seeking exact in videos from cameras (MPEG-TS).
static const QStringList usualOptions = {"--no-config", "--no-terminal", "--load-scripts=no", "--osc=no",
    "--ytdl=no", "--access-references=no", "--demuxer-lavf-o=protocol_whitelist=file", "--autoload-files=no",
    "--keep-open=yes", "--hr-seek=yes", "--hr-seek-demuxer-offset=1", "--audio-fallback-to-null=yes",
    "--input-vo-keyboard=no", "--input-cursor=no",
    "--input-ipc-client=fd://" + QString::number(platform::ChildProcess::socketOfChild)};

// With "ssh -X", the screen is on another computer. With PulseAudio, the speakers can be, too.
static bool isDesktopElsewhere()
{
    const QByteArray screen = qgetenv("DISPLAY"), speakers = qgetenv("PULSE_SERVER");
    const bool isScreenHere = screen.isEmpty() || screen.startsWith(':') || screen.startsWith("unix");
    return !isScreenHere || (!speakers.isEmpty() && !speakers.contains('/'));
}

// A damaged file can contain any number as a time.
static double secondsIn(const QJsonValue &value, double otherwise = 0)
{
    constexpr double longest = 1'000'000;
    return std::clamp(value.toDouble(otherwise), 0.0, longest);
}

MediaPlayer::MediaPlayer(QObject *parent)
    : QObject(parent)
{
}

bool MediaPlayer::canEmbed()
{
    return QGuiApplication::platformName() == "xcb";
}

static QString volumeOption(double volume)
{
    return "--volume=" + QString::number(100 * volume);
}

void MediaPlayer::playFilm(const QString &path, QWidget *screen, double volume)
{
    QStringList options = {volumeOption(volume)};
    if (canEmbed())
        options << "--vo=gpu,xv,x11"
                << "--wid=" + QString::number(screen->winId());
    else if (QGuiApplication::platformName() == "offscreen")
        options << "--vo=null";
    start(options, path, {});
    // The name depends on the version of the player, which rejects the other one. As an option, that would
    // end it.
    const QString background = KVAppearance::singleton().windowBackgroundColor().name();
    for (const char *property : {"background", "background-color"})
        send({"set_property", property, background});
}

void MediaPlayer::playSong(const QString &path, double volume)
{
    start({volumeOption(volume), "--video=no"}, path, {});
}

void MediaPlayer::playSound(QByteArrayView content)
{
    start({"--video=no"}, "fd://0", content);
}

void MediaPlayer::start(const QStringList &options, const QString &file, QByteArrayView sound)
{
    using platform::ChildProcess;
    const int offline = isDesktopElsewhere() ? 0 : ChildProcess::Offline;
    m_process = ChildProcess::start("mpv", usualOptions + options + QStringList{"--", file},
        ChildProcess::Socket | ChildProcess::NoErrors | offline, {}, sound);
    if (!m_process)
        return noteEnd();
    m_notifier = new QSocketNotifier(m_process->outputFile(), QSocketNotifier::Read, this);
    connect(m_notifier, &QSocketNotifier::activated, this, &MediaPlayer::read);
    int number = 0;
    for (const char *property : {"pause", "eof-reached", "duration", "time-pos"})
        send({"observe_property", ++number, property});
}

void MediaPlayer::playPause()
{
    if (isPlaying())
        return pause();
    if (m_isAtEnd)
        seek(0);
    setPaused(false);
}

void MediaPlayer::pause()
{
    setPaused(true);
}

void MediaPlayer::setPaused(bool isPaused)
{
    send({"set_property", "pause", isPaused});
    m_isPaused = isPaused;
    Q_EMIT changed();
}

void MediaPlayer::seek(double position)
{
    m_isSeeking = true;
    send({"seek", position, "absolute+exact"});
}

void MediaPlayer::setVolume(double volume)
{
    send({"set_property", "volume", 100 * volume});
}

void MediaPlayer::saveFrame(const QString &path, FrameSaved done)
{
    if (m_isSeeking) { // there may be no frame yet
        m_whenShown = [=, this] { saveFrame(path, done); };
        return;
    }
    send({"screenshot-to-file", path, "video"}, [this, done](bool isSaved, const QJsonValue &) {
        send({"get_property", "time-pos"}, [=, this](bool, const QJsonValue &position) {
            const double time = timeOfPicture(secondsIn(position));
            // Later, because the function may show a question or delete this object.
            QTimer::singleShot(0, this, [=] { done(isSaved, time); });
        });
    });
}

// At the end, the player reports the time when the sound ended, but the last frame started before that.
double MediaPlayer::timeOfPicture(double position) const
{
    constexpr double shortestPicture = 0.005;
    const bool mayBeSound = m_isAtEnd && m_statedDuration > shortestPicture;
    return mayBeSound ? std::min(position, m_statedDuration - shortestPicture) : position;
}

void MediaPlayer::send(const QJsonArray &command, Answer answer)
{
    if (!m_process)
        return;
    const int request = ++m_lastRequest;
    if (answer)
        m_answers.insert(request, std::move(answer));
    const QJsonObject message = {{"command", command}, {"request_id", request}};
    // If the player hangs for hundreds of commands, further ones are dropped instead of waiting. If it has
    // ended, read() finds out.
    constexpr int withoutWaiting = 0;
    (void)m_process->write(QJsonDocument(message).toJson(QJsonDocument::Compact) + '\n', withoutWaiting);
}

void MediaPlayer::read()
{
    char bytes[16 << 10];
    qsizetype count = 0;
    const int error = m_process->read(bytes, sizeof bytes, &count, 0);
    m_unread.append(bytes, count);
    for (qsizetype end = m_unread.indexOf('\n'); end >= 0; end = m_unread.indexOf('\n')) {
        const QByteArray line = m_unread.first(end);
        m_unread.remove(0, end + 1);
        take(QJsonDocument::fromJson(line).object());
    }
    if (error != 0 && error != ETIMEDOUT)
        noteEnd();
}

// Later, because the object that is notified may delete this one, or be calling it right now.
void MediaPlayer::noteEnd()
{
    if (m_notifier)
        m_notifier->setEnabled(false);
    QTimer::singleShot(0, this, [this] {
        const TextID reason = reasonForEnd();
        m_process.reset();
        Q_EMIT changed();
        Q_EMIT ended(reason);
    });
}

TextID MediaPlayer::reasonForEnd() const
{
    if (!m_process)
        return Text::ReasonPlayerMissing;
    if (m_isUnplayable)
        return Text::ReasonUnplayable;
    constexpr int timeToEndMs = 100;
    if (m_process->wait(timeToEndMs) == 0)
        return {}; // people have closed its window
    return Text::ReasonPlayerEnded;
}

void MediaPlayer::take(const QJsonObject &message)
{
    const QString event = message["event"].toString();
    if (event == "property-change")
        takeProperty(message["name"].toString(), message["data"]);
    else if (event == "end-file")
        m_isUnplayable = message["reason"].toString() == "error";
    else if (event == "playback-restart")
        noteShownPicture();
    else if (const Answer answer = m_answers.take(message["request_id"].toInt()))
        answer(message["error"].toString() == "success", message["data"]);
}

void MediaPlayer::noteShownPicture()
{
    m_isSeeking = false;
    if (const auto wanted = std::exchange(m_whenShown, {}))
        wanted();
}

void MediaPlayer::takeProperty(const QString &name, const QJsonValue &value)
{
    if (name == "pause")
        m_isPaused = value.toBool();
    else if (name == "eof-reached")
        m_isAtEnd = value.toBool();
    else if (name == "duration")
        m_duration = m_statedDuration = secondsIn(value);
    else if (name == "time-pos")
        m_position = secondsIn(value, m_position);
    m_duration = std::max(m_duration, m_position); // for some formats, the duration is only an estimate
    Q_EMIT changed();
}

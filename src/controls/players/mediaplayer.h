#pragma once

#include "core/text/textid.h"
#include "platform/system/childprocess.h"

#include <QHash>
#include <QObject>
#include <functional>
#include <memory>

class QJsonArray;
class QJsonObject;
class QJsonValue;
class QSocketNotifier;

// Plays one video or sound in an `mpv` process. Only that process opens the file, so a damaged file or a slow
// volume can't harm this program. The process ends with this object, and with the program, even if the
// program crashes.
class MediaPlayer : public QObject {
    Q_OBJECT
public:
    explicit MediaPlayer(QObject *parent = nullptr);

    // Call one of these, and only once per object. They start playing immediately.
    void playFilm(const QString &path, QWidget *screen, double volume);
    void playSong(const QString &path, double volume);
    void playSound(QByteArrayView content);

    // False if the desktop doesn't let other processes draw in our windows. A video then has its own window.
    static bool canEmbed();

    bool isRunning() const { return m_process != nullptr; }
    bool isPlaying() const { return isRunning() && !m_isPaused; }
    // All times are in seconds.
    double position() const { return m_isAtEnd ? m_duration : m_position; }
    double duration() const { return m_duration; } // 0 until the file has been opened

    void playPause(); // starts again from the beginning if it has reached the end
    void pause();
    void seek(double position);
    void setVolume(double volume); // from 0 to 1

    // Saves the current frame, upright and in its original size. The path's suffix determines the format.
    using FrameSaved = std::function<void(bool isSaved, double position)>;
    void saveFrame(const QString &path, FrameSaved done);

Q_SIGNALS:
    void changed(); // any of the values above has changed
    // Sent if the player ended on its own; the reason is null if people closed the video's own window.
    void ended(TextID reason);

private:
    using Answer = std::function<void(bool isDone, const QJsonValue &value)>;

    void start(const QStringList &options, const QString &file, QByteArrayView sound);
    void send(const QJsonArray &command, Answer answer = {});
    void setPaused(bool isPaused);
    void read();
    void take(const QJsonObject &message);
    void noteShownPicture();
    void takeProperty(const QString &name, const QJsonValue &value);
    double timeOfPicture(double position) const;
    void noteEnd();
    TextID reasonForEnd() const;

    std::unique_ptr<platform::ChildProcess> m_process;
    QSocketNotifier *m_notifier = nullptr;
    QByteArray m_unread;
    QHash<int, Answer> m_answers;
    int m_lastRequest = 0;
    std::function<void()> m_whenShown;
    bool m_isSeeking = true; // also true until the first frame appears
    bool m_isPaused = false, m_isAtEnd = false, m_isUnplayable = false;
    double m_position = 0, m_duration = 0, m_statedDuration = 0;
};

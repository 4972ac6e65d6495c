#pragma once

#include "core/text/textid.h"
#include "platform/childprocess.h"

#include <QHash>
#include <QObject>
#include <functional>
#include <memory>

class QJsonArray;
class QJsonObject;
class QJsonValue;
class QSocketNotifier;

// Plays one film or sound in an `mpv` process. That process alone opens the file, so a damaged one or a slow
// volume costs nothing but the playing; it ends with this object, and with the program however that ends.
class MediaPlayer : public QObject {
    Q_OBJECT
public:
    explicit MediaPlayer(QObject *parent = nullptr);

    // One of these, once for each object; all begin to play at once.
    void playFilm(const QString &path, QWidget *screen, double volume);
    void playSong(const QString &path, double volume);
    void playSound(QByteArrayView content);

    // Where the desktop lets no other process draw into our windows, a film has a window of its own.
    static bool canEmbed();

    bool isRunning() const { return m_process != nullptr; }
    bool isPlaying() const { return isRunning() && !m_isPaused; }
    // All times are in seconds.
    double position() const { return m_isAtEnd ? m_duration : m_position; }
    double duration() const { return m_duration; } // 0 until the file is open

    void playPause(); // from the beginning when it has come to its end
    void pause();
    void seek(double position);
    void setVolume(double volume); // up to 1

    // Writes the picture that is shown, upright and in its own size, in the format of the path's suffix.
    using FrameSaved = std::function<void(bool isSaved, double position)>;
    void saveFrame(const QString &path, FrameSaved done);

Q_SIGNALS:
    void changed(); // any of the values above
    void ended(TextID reason); // not by us; null when people have closed the film's own window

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
    bool m_isSeeking = true; // also until the first picture
    bool m_isPaused = false, m_isAtEnd = false, m_isUnplayable = false;
    double m_position = 0, m_duration = 0, m_statedDuration = 0;
};

#include <QAudioDevice>
#include <QMediaDevices>
#include <QSoundEffect>

// The module that ShortSound loads. The sound stays loaded until the process ends. Without an audio device it
// plays nothing.
extern "C" Q_DECL_EXPORT void playSoundFile(const QString &path)
{
    if (QMediaDevices::defaultAudioOutput().isNull())
        return;
    static auto *const effect = new QSoundEffect;
    effect->setSource(QUrl::fromLocalFile(path));
    effect->play();
}

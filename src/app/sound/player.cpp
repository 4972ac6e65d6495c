#include <QAudioDevice>
#include <QMediaDevices>
#include <QSoundEffect>

// The module that ShortSound loads. The sound is kept for as long as the process lives; without a device it
// is silent.
extern "C" Q_DECL_EXPORT void playSoundFile(const QString &path)
{
    if (QMediaDevices::defaultAudioOutput().isNull())
        return;
    static auto *const effect = new QSoundEffect;
    effect->setSource(QUrl::fromLocalFile(path));
    effect->play();
}

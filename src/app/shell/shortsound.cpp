/*
 * Loads a sound module on demand, looks up its one function by name and passes it the path of a
 * bundled file.
 */
#include "app/shell/shortsound.h"

#include "controls/look/controlsprefs.h"
#include "core/base/log.h"
#include "core/files/bundledfile.h"

void ShortSound::playShortSound()
{
    if (!Prefs::playSound.get())
        return;
    const QString sound = bundledFilePath("ShortBeep.wav");
    if (!m_player.isLoaded())
        m_player.setFileName(bundledFilePath("tavrolind-sound.so"));
    // The type must match playSoundFile in the module, because neither compiler nor linker
    // compares them.
    const auto play = reinterpret_cast<void (*)(const QString &)>(m_player.resolve("playSoundFile"));
    if (play && !sound.isNull())
        play(sound);
    else
        TavLog("the short sound or its player is missing");
}

#include "online/services/moviedatabasekey.h"

#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "online/services/services.texts.h"
#include "platform/desktop/passwords.h"

#include <QPointer>
#include <thread>

static const QString keyringService = "Tavrolind The Movie Database";
static const Pref<bool> isInKeyring{"movieDatabaseKeyIsInKeyring"};
static const Pref<QString> formerKey{"movieDatabaseKey"};

MovieDatabaseKey &MovieDatabaseKey::singleton()
{
    static MovieDatabaseKey key;
    return key;
}

bool MovieDatabaseKey::isThere() const
{
    return m_key.isNull() ? isInKeyring.get() : !m_key.isEmpty();
}

void MovieDatabaseKey::load(bool mayAsk, QObject *context, std::function<void(const QString &key)> loaded)
{
    const auto answer = [this, context = QPointer(context), loaded](const QString &key) {
        if (m_key.isNull()) // otherwise, people typed another key meanwhile
            m_key = key;
        if (context)
            loaded(m_key);
    };
    std::thread([=, isKnown = !m_key.isNull() || !isInKeyring.get()] {
        bool isLocked = false;
        const QString key = isKnown
            ? QString()
            : platform::securityLoadPassword(keyringService, mayAsk ? nullptr : &isLocked);
        RunLoop::onMain([=] { answer(key); }, false);
    }).detach();
}

void MovieDatabaseKey::store()
{
    std::thread([=, key = m_key] {
        const int error = platform::securityStorePassword(keyringService, {}, key);
        if (error)
            TavLog(formatText(
                "Could not store the key for The Movie Database in the keyring (error %i)", {error}));
        const auto finish = [=] {
            isInKeyring.set(error == 0 && !key.isEmpty());
            if (error == 0)
                formerKey.reset();
            else if (!formerKey.isStored() && !key.isEmpty())
                noteHandler(Text::MovieKeyOnlyForNow);
        };
        RunLoop::onMain(finish, false);
    }).detach();
}

void MovieDatabaseKey::set(const QString &key)
{
    m_key = key.isNull() ? "" : key;
    formerKey.reset();
    store();
}

void MovieDatabaseKey::moveFromSettings()
{
    if (!formerKey.isStored())
        return;
    m_key = formerKey.get().trimmed();
    if (m_key.isEmpty())
        return formerKey.reset();
    store();
}

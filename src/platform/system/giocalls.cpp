/*
 * Loads the module at the first call and remembers its functions.
 */
#include "platform/gio/giocalls.h"

#include "platform/system/modules.h"

GioCalls *gioCalls()
{
    static GioCalls *const calls = platform::callsOfModule<GioCalls>("tavrolind-gio");
    return calls;
}

/*
 * Passes the preference KiloIs1000 on once; later changes need another call.
 */
#include "core/preferences.h"
#include "core/textformats.h"
#include "core/texts.h"

void pmrStringInitString()
{
    setKiloIs1000(VXPrefsManager::singleton().prefGetBOOL("KiloIs1000", true));
}

#include "core/preferences/textsetup.h"

#include "core/preferences/preferences.h"
#include "core/text/textformats.h"
#include "core/text/texts.h"

void pmrStringInitString()
{
    setKiloIs1000(VXPrefsManager::singleton().prefGetBOOL("KiloIs1000", true));
}

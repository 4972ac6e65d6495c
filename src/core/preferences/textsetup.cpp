/*
 * Copies the stored choice of unit base into the text formats.
 */
#include "core/preferences/textsetup.h"

#include "core/preferences/coreprefs.h"
#include "core/text/textformats.h"

void pmrStringInitString()
{
    setKiloIs1000(Prefs::kiloIs1000.get());
}

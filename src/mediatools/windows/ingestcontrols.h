#pragma once

#include "core/text/textid.h"
#include "mediatools/ingest/ingestsettings.h"

class QCheckBox;

// It shows the setting, and stores every change at once.
QCheckBox *checkBoxFor(IngestSettings &settings, const IngestSetting<bool> &setting, TextID text);

#pragma once

#include "core/text/textid.h"
#include "mediatools/ingest/ingestsettings.h"

class QCheckBox;

// Makes a checkbox that shows the setting and saves each change immediately.
QCheckBox *checkBoxFor(IngestSettings &settings, const IngestSetting<bool> &setting, TextID text);

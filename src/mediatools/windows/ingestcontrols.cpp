/*
 * Ties a checkbox to a yes-or-no setting; `settings` must outlive the box, whose handler keeps a
 * reference to it.
 */
#include "mediatools/windows/ingestcontrols.h"

#include <QCheckBox>

QCheckBox *checkBoxFor(IngestSettings &settings, const IngestSetting<bool> &setting, TextID text)
{
    auto *box = new QCheckBox(text());
    box->setChecked(settings.get(setting));
    QObject::connect(
        box, &QCheckBox::toggled, box, [&settings, setting](bool on) { settings.set(setting, on); });
    return box;
}

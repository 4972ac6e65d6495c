#pragma once

#include <QStringList>

// Call these after an update for the files whose texts only the catalog still has (see KnownTexts::follow()).
void tellLostTexts(const QStringList &files); // does nothing if there are none
QString lostTextsForLog(const QStringList &files);

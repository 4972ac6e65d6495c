#pragma once

#include <QByteArray>
#include <QString>

// The human-readable name of an ICC profile; null if it has none.
QString colorProfileName(const QByteArray &profile);

#pragma once

#include <QByteArray>
#include <QString>

// The name that an ICC profile has for people; null when it has none.
QString colorProfileName(const QByteArray &profile);

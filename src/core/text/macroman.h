#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

QString fromMacRoman(QByteArrayView bytes); // every byte has a character
std::optional<QByteArray> toMacRoman(const QString &s); // empty when a character has no byte
char toMacRomanCharacter(QChar c, char otherwise);

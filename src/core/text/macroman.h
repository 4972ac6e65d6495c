#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

QString fromMacRoman(QByteArrayView bytes); // works for every byte
std::optional<QByteArray> toMacRoman(const QString &s); // empty if MacRoman lacks one of the characters
char toMacRomanCharacter(QChar c, char otherwise);

#pragma once

#include <QList>
#include <QString>

// An entry of a menu. Its place there is the number that the settings of a conversion have for it.
struct ConversionChoice {
    QString title; // null: a separator
    const char *argument = nullptr; // what ffmpeg is told, or the suffix of a format
};
using ConversionChoices = QList<ConversionChoice>;

const ConversionChoices &audioBitrates();
const ConversionChoices &audioChannels();

// What ffmpeg is told to read. A playlist would bring in files and addresses that people did not choose.
QStringList conversionSource(const QString &path);
// Nothing for what has no argument.
void addChoice(QStringList &arguments, const char *option, const ConversionChoices &choices, int chosen);

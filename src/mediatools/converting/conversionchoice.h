#pragma once

#include <QList>
#include <QString>

// A menu entry. Conversion settings store its index in the menu.
struct ConversionChoice {
    QString title; // null for a separator
    const char *argument = nullptr; // an argument for ffmpeg, or the suffix of a format
};
using ConversionChoices = QList<ConversionChoice>;

const ConversionChoices &audioBitrates();
const ConversionChoices &audioChannels();

// The arguments that make ffmpeg read this file. They exclude playlists, which could include files and
// addresses that people didn't choose.
QStringList conversionSource(const QString &path);
// Adds nothing if the choice has no argument.
void addChoice(QStringList &arguments, const char *option, const ConversionChoices &choices, int chosen);

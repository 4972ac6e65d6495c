/*
 * Offers the commands that convert videos and songs, and passes the chosen items on to the window
 * for each kind.
 */
#include "mediatools/windows/convertercommands.h"

#include "mediatools/windows/audioconverter.h"
#include "mediatools/windows/converters.texts.h"
#include "mediatools/windows/movieconverter.h"
#include "mediatools/windows/truncation.texts.h"

static void convertVideo(const ItemRequest &request)
{
    TavMovieConverter::convertMovieFiles(request.items, request.window.widget);
}

static void convertAudio(const ItemRequest &request)
{
    TavAudioConverter::convertSongFiles(request.items, request.window.widget);
}

std::span<const ItemCommand> converterCommands()
{
    // One convertible item is enough for a command, so convertSongFiles() has to leave out the
    // others itself. The rows are static because the returned span refers to them.
    static const ItemCommand rows[] = {
        {"convertVideo", Text::MenuConvertVideo, MenuPlace(Text::MenuConvert),
            any<TavMovieConverter::itemCanBeConverted>, convertVideo},
        {"convertAudio", Text::MenuConvertAudio, MenuPlace(Text::MenuConvert),
            any<TavAudioConverter::itemCanBeConverted>, convertAudio},
    };
    return rows;
}

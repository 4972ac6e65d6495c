/*
 * Converts songs, either after asking for the format in a window or directly for scripts. Both
 * ways describe the wish as an AudioConversion, turn it into a job with songConversion() and add
 * it to the same queue. The window writes each choice to lastAudioChoices at once, so the next
 * window starts with it, even if this one is cancelled.
 */
#include "mediatools/windows/audioconverter.h"

#include "catalog/changes/leftoutmedia.h"
#include "catalog/items/vextalitem.h"
#include "mediatools/converting/converting.texts.h"
#include "mediatools/windows/converters.texts.h"

#include <QCheckBox>
#include <QComboBox>

namespace {
// Kept until the program quits. `sampleRate` is a menu index, while audioSampleRateWanted in the
// base is the rate itself; conversion() translates between them.
struct AudioChoices : AudioConversion {
    int sampleRate = 0; // the index in the menu
    bool liesBesideOriginal = true;
} lastAudioChoices;

ConversionQueue &songQueue()
{
    // Never deleted, so it isn't destroyed while the program exits.
    static auto *const queue = new ConversionQueue(Text::AudioConverter, Text::AudioConverterError);
    return *queue;
}

Conversion songConversion(const AudioConversion &wanted)
{
    // The format must be a valid index into audioFormats(). bind_front() copies `wanted`, so the
    // job doesn't depend on the window.
    return {.suffix = audioFormats().at(wanted.fileFormatWanted).argument,
        .order = std::bind_front(audioArguments, wanted),
        .copiesMetadata = wanted.copyMetadata};
}
}

bool TavAudioConverter::itemCanBeConverted(const VextalItem &item)
{
    return hasSuffixAmong(
        item, {"MP3", "M4A", "WAVE", "WAV", "AIF", "AIFF", "FLAC", "CAF", "AAC", "WMA", "OGG"});
}

void TavAudioConverter::convertSongFiles(const ItemList &items, QWidget *parent)
{
    const ItemList songs = convertibleFiles(items, itemCanBeConverted, Text::FfmpegIsNeededForAudio);
    const LeftOutMedia others(itemCanBeConverted, items, FileKind::Song);
    // If there are no songs, no window opens. The left-out files are mentioned only after the
    // songs have been queued, not after Cancel.
    if (!songs.isEmpty() && TavAudioConverter(songs, parent).convert(songs, songQueue()))
        others.tell(Text::OneFileNotConverted, Text::FilesNotConverted, Text::KindIsNotConverted);
}

void TavAudioConverter::convertFinderFile(
    const ItemRef &item, const QString &folder, const AudioConversion &wanted)
{
    Conversion conversion = songConversion(wanted);
    conversion.source = item->currentPath(false);
    conversion.folder = folder;
    describe(conversion, item);
    songQueue().add({conversion});
}

TavAudioConverter::TavAudioConverter(const ItemList &songs, QWidget *parent)
    : ConverterWindow(Text::AudioConverter, songs, parent)
{
    // The menus and boxes keep references to these fields, so the fields must outlive the window.
    AudioChoices &last = lastAudioChoices;
    m_format = addMenu(Text::NewFormat, audioFormats(), last.fileFormatWanted);
    m_bitrate = addMenu(Text::BitsOfSound, audioBitrates(), last.audioBitrateWanted);
    m_variableBitrate = addBox(Text::BestVariableBitRate, last.audioBitrateVBR);
    m_sampleRate = addMenu(Text::SamplesOfSound, sampleRates(), last.sampleRate);
    m_channels = addMenu(Text::SoundChannels, audioChannels(), last.audioChannelWanted);
    m_copiesMetadata = addBox(Text::CarryMetadata, last.copyMetadata);
    // Must come last, because it calls selectionMenuChanged(), which uses the menus and boxes made
    // above.
    addPlaceAndButtons(last.liesBesideOriginal);
}

void TavAudioConverter::selectionMenuChanged()
{
    const int format = m_format->currentIndex();
    // Relies on the menu having the order of the enumerators, with the lossless formats next to
    // each other.
    const bool isLossless = format >= AudioConversion::Alac && format <= AudioConversion::Flac;
    m_bitrate->setEnabled(!isLossless);
    m_variableBitrate->setEnabled(format == AudioConversion::Mp3);
    m_sampleRate->setEnabled(
        format == AudioConversion::Mp3 || (isLossless && format != AudioConversion::Flac));
}

Conversion TavAudioConverter::conversion() const
{
    // choiceOf() gives 0 for a disabled menu, so a setting that doesn't suit the format falls back
    // to the first entry. The rate is parsed from the entry's argument: "44100" gives 44100, and
    // text that isn't a number gives 0.
    return songConversion({.fileFormatWanted = m_format->currentIndex(),
        .audioBitrateWanted = choiceOf(m_bitrate),
        .audioChannelWanted = choiceOf(m_channels),
        .audioBitrateVBR = m_variableBitrate->isEnabled() && m_variableBitrate->isChecked(),
        .audioSampleRateWanted = QByteArray(sampleRates().at(choiceOf(m_sampleRate)).argument).toUInt(),
        .copyMetadata = m_copiesMetadata->isChecked()});
}

#include "mediatools/windows/movieconverter.h"

#include "catalog/changes/leftoutmedia.h"
#include "mediatools/converting/converting.texts.h"
#include "mediatools/windows/converters.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>

static MovieConversion lastMovieChoices;
static bool moviesLieBesideOriginals = true;

bool TavMovieConverter::itemCanBeConverted(const VextalItem &item)
{
    return hasSuffixAmong(item, {"MOV", "MP4", "AVI", "MXF", "TS", "M4V", "M2TS", "FLV", "WEBM", "MKV"});
}

void TavMovieConverter::convertMovieFiles(const ItemList &items, QWidget *parent)
{
    static auto *const queue = new ConversionQueue(Text::VideoConverter, Text::VideoConverterError);
    const ItemList films = convertibleFiles(items, itemCanBeConverted, Text::FfmpegIsNeededForVideo);
    const LeftOutMedia others(itemCanBeConverted, items, FileKind::Movie);
    if (!films.isEmpty() && TavMovieConverter(films, parent).convert(films, *queue))
        others.tell(Text::OneFileNotConverted, Text::FilesNotConverted, Text::KindIsNotConverted);
}

TavMovieConverter::TavMovieConverter(const ItemList &films, QWidget *parent)
    : ConverterWindow(Text::VideoConverter, films, parent)
{
    MovieConversion &last = lastMovieChoices;
    if (last.audioFormatWanted == MovieConversion::OtherAudio)
        last.audioFormatWanted = MovieConversion::SameAudio; // the audio file was meant for another video
    m_format = addMenu(Text::NewFormat, movieFormats(), last.fileFormatWanted);
    m_videoCodec = addMenu(Text::PictureCodec, videoCodecs(), last.videoCodecWanted);
    m_videoSize = addMenu(Text::PictureWidth, videoSizes(), last.videoSizeWanted);
    m_videoBitrate = addMenu(Text::BitsOfPicture, videoBitrates(), last.videoBitrateWanted);
    m_frameRate = addMenu(Text::PicturesPerSecond, frameRates(), last.videoFPSWanted);
    m_audioFormat = addMenu(Text::SoundCodec, movieAudioFormats(), last.audioFormatWanted);
    m_audioBitrate = addMenu(Text::BitsOfSound, audioBitrates(), last.audioBitrateWanted);
    m_audioChannels = addMenu(Text::SoundChannels, audioChannels(), last.audioChannelWanted);
    m_copiesMetadata = addBox(Text::CarryMetadata, last.copyMetadata);
    connect(m_audioFormat, &QComboBox::activated, this, [this](int format) {
        if (format == MovieConversion::OtherAudio)
            askForReplacement();
    });
    addPlaceAndButtons(moviesLieBesideOriginals);
}

void TavMovieConverter::selectionMenuChanged()
{
    const bool makesFilm = m_format->currentIndex() < MovieConversion::Srt;
    m_videoCodec->setEnabled(makesFilm);
    m_audioFormat->setEnabled(makesFilm);
    for (QComboBox *menu : {m_videoSize, m_videoBitrate, m_frameRate})
        menu->setEnabled(choiceOf(m_videoCodec) != MovieConversion::SameVideo);
    const int audio = choiceOf(m_audioFormat);
    for (QComboBox *menu : {m_audioBitrate, m_audioChannels})
        menu->setEnabled(audio == MovieConversion::AudioToMp3 || audio == MovieConversion::AudioToAac);
}

void TavMovieConverter::askForReplacement()
{
    QFileDialog panel(
        this, Text::ReplaceAudioWithFile(), {}, Text::SoundFiles() + " (*.mp3 *.m4a *.aiff *.aif *.flac)");
    panel.setFileMode(QFileDialog::ExistingFile);
    panel.setLabelText(QFileDialog::Accept, Text::SelectAudio());
    if (panel.exec() != Accepted)
        return;
    m_replacementAudio = panel.selectedFiles().value(0);
    m_audioFormat->setItemText(
        MovieConversion::OtherAudio, Text::SoundFromFile(QFileInfo(m_replacementAudio).fileName()));
}

bool TavMovieConverter::startConvert()
{
    if (choiceOf(m_audioFormat) != MovieConversion::OtherAudio || !m_replacementAudio.isNull())
        return true;
    QApplication::beep();
    askForReplacement();
    return !m_replacementAudio.isNull();
}

Conversion TavMovieConverter::conversion() const
{
    const MovieConversion wanted = {
        .fileFormatWanted = m_format->currentIndex(),
        .videoCodecWanted = choiceOf(m_videoCodec),
        .videoSizeWanted = choiceOf(m_videoSize),
        .videoBitrateWanted = choiceOf(m_videoBitrate),
        .videoFPSWanted = choiceOf(m_frameRate),
        .audioFormatWanted = choiceOf(m_audioFormat),
        .audioBitrateWanted = choiceOf(m_audioBitrate),
        .audioChannelWanted = choiceOf(m_audioChannels),
        .copyMetadata = m_copiesMetadata->isChecked(),
        .replacementAudioFilePath = m_replacementAudio,
    };
    return {.suffix = movieFormats().at(wanted.fileFormatWanted).argument,
        .order = std::bind_front(movieArguments, wanted),
        .copiesMetadata = wanted.copyMetadata,
        .usesExifTool = wanted.copyMetadata};
}

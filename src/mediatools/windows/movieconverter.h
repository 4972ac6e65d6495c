#pragma once

#include "mediatools/converting/movieconversion.h"
#include "mediatools/windows/converterwindow.h"

// Converts videos to other formats, or extracts their audio or subtitles.
class TavMovieConverter : public ConverterWindow {
public:
    static bool itemCanBeConverted(const VextalItem &item); // decides by the file name
    static void convertMovieFiles(const ItemList &items, QWidget *parent);

private:
    TavMovieConverter(const ItemList &films, QWidget *parent);

    void selectionMenuChanged() override;
    bool startConvert() override;
    Conversion conversion() const override;
    void askForReplacement();

    QString m_replacementAudio;
    QComboBox *m_format, *m_videoCodec, *m_videoSize, *m_videoBitrate, *m_frameRate;
    QComboBox *m_audioFormat, *m_audioBitrate, *m_audioChannels;
    QCheckBox *m_copiesMetadata;
};

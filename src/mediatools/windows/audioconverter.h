#pragma once

#include "mediatools/converting/audioconversion.h"
#include "mediatools/windows/converterwindow.h"

// Turns songs into other formats.
class TavAudioConverter : public ConverterWindow {
public:
    static bool itemCanBeConverted(const VextalItem &item); // by its name
    static void convertSongFiles(const ItemList &items, QWidget *parent);
    // For scripts, without a window. The file is there and can be converted; a null folder is its own.
    static void convertFinderFile(const ItemRef &item, const QString &folder, const AudioConversion &wanted);

private:
    TavAudioConverter(const ItemList &songs, QWidget *parent);

    void selectionMenuChanged() override;
    Conversion conversionOf(const QString &source) const override;

    QComboBox *m_format, *m_bitrate, *m_sampleRate, *m_channels;
    QCheckBox *m_variableBitrate, *m_copiesMetadata;
};

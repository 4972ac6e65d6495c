#pragma once

#include "mediatools/converting/audioconversion.h"
#include "mediatools/windows/converterwindow.h"

// Converts songs to other formats.
class TavAudioConverter : public ConverterWindow {
public:
    static bool itemCanBeConverted(const VextalItem &item); // decides by the file name
    static void convertSongFiles(const ItemList &items, QWidget *parent);
    // Converts without a window, for scripts. The file must exist and be convertible. If `folder` is null,
    // the result goes next to it.
    static void convertFinderFile(const ItemRef &item, const QString &folder, const AudioConversion &wanted);

private:
    TavAudioConverter(const ItemList &songs, QWidget *parent);

    void selectionMenuChanged() override;
    Conversion conversion() const override;

    QComboBox *m_format, *m_bitrate, *m_sampleRate, *m_channels;
    QCheckBox *m_variableBitrate, *m_copiesMetadata;
};

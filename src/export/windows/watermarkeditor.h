#pragma once

#include "controls/dialogs/toolwindow.h"

#include <QVariantMap>

class QButtonGroup;
class QComboBox;
class QFontComboBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;
class QSlider;
class TavColorWell;

// Edits the watermark presets and previews them on a sample picture. Changes are saved immediately.
class TavWatermarkPresetsGUI : public ToolWindow {
public:
    static constexpr Keys keys = {"watermarkEditorFrame"};

    TavWatermarkPresetsGUI();

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    QWidget *listAndButtons();
    QWidget *settings();
    void connectControls();

    int selectedPreset() const; // its index, or -1
    void reload(qsizetype select);
    void addPreset();
    void renamePreset(int row);
    void removePreset();
    void showListMenu(const QPoint &place);

    void displayPreset();
    void updateStyles();
    QVariantMap currentSettings() const;
    void saveCurrentPresetChanges();
    void updateSample();
    void chooseImage();
    void removeImage();

    QListWidget *m_list;
    QLabel *m_sample;
    QWidget *m_settings = nullptr;
    QLineEdit *m_text;
    QFontComboBox *m_font;
    QComboBox *m_style;
    TavColorWell *m_color;
    QSlider *m_textSize, *m_textOpacity, *m_imageSize, *m_imageOpacity;
    QButtonGroup *m_textPlace, *m_imagePlace;
    QPushButton *m_chooseImage, *m_removeImage;
    bool m_isFilling = false; // true while the code fills the controls, so that their signals are ignored
};

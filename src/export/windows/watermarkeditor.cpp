/*
 * Edits the watermark presets kept by the engine, with a list on the left and a sample and
 * settings on the right. A preset is known by its row, so the list has to match the engine's
 * order, and reload() restores this after presets are added, renamed, duplicated or deleted.
 * Selecting a row fills the controls, and a change in a control is saved to the engine at once and
 * redraws the sample. While the controls are being filled, m_isFilling keeps their signals from
 * saving.
 */
#include "export/windows/watermarkeditor.h"

#include "controls/dialogs/dialogparts.h"
#include "controls/fields/colorwell.h"
#include "controls/look/colorview.h"
#include "controls/settings/settings.texts.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/listbuttons.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/text/common.texts.h"
#include "core/values/rgbcolor.h"
#include "export/watermark/watermarkengine.h"
#include "export/windows/photos.texts.h"
#include "export/windows/samplepicture.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QFileDialog>
#include <QFontComboBox>
#include <QFontDatabase>
#include <QImageReader>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QSignalBlocker>
#include <QSlider>

static TavWatermarkEngine &engine()
{
    return TavWatermarkEngine::singleton();
}

// Sizes start at 1, so that a text or image can't shrink to nothing, while opacities may be 0.
static QSlider *percentSlider(TextID name, int least)
{
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setRange(least, 100);
    slider->setPageStep(10);
    slider->setAccessibleName(name());
    return slider;
}

static QWidget *withPercent(QSlider *slider)
{
    auto *number = new QLabel;
    number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // Reserves room for the widest value, so the slider keeps its length while the number changes.
    number->setFixedWidth(number->fontMetrics().horizontalAdvance(Text::PercentValue(100)));
    QObject::connect(slider, &QSlider::valueChanged, number,
        [number](int value) { number->setText(Text::PercentValue(value)); });
    return sideBySide({slider, number});
}

// Nine buttons for positions in a picture, in rows of three from the top left.
static QWidget *placeGrid(QButtonGroup *places)
{
    constexpr TextID names[] = {Text::TopLeft, Text::TopCenter, Text::TopRight, Text::MiddleLeft,
        Text::MiddleCenter, Text::MiddleRight, Text::BottomLeft, Text::BottomCenter, Text::BottomRight};
    auto *widget = new QWidget;
    auto *grid = new QGridLayout(widget);
    grid->setContentsMargins({});
    grid->setSpacing(4);
    // The index serves as the button's id, which is also what the preset stores. Place 5, for
    // example, is in row 1 and column 2, the middle right. Reordering the names would change what
    // stored presets mean.
    for (int place = 0; place < int(std::size(names)); ++place) {
        auto *button = new QRadioButton;
        button->setAccessibleName(names[place]());
        button->setToolTip(names[place]());
        places->addButton(button, place);
        grid->addWidget(button, place / 3, place % 3);
    }
    // An empty fourth column takes the spare width, so the buttons stay close together.
    grid->setColumnStretch(3, 1);
    return widget;
}

TavWatermarkPresetsGUI::TavWatermarkPresetsGUI()
    : ToolWindow(keys)
    , m_list(new QListWidget)
    , m_sample(new QLabel)
    , m_text(new QLineEdit)
    , m_font(new QFontComboBox)
    , m_style(new QComboBox)
    , m_color(new TavColorWell)
    , m_textSize(percentSlider(Text::WatermarkSize, 1))
    , m_textOpacity(percentSlider(Text::WatermarkOpacity, 0))
    , m_imageSize(percentSlider(Text::WatermarkSize, 1))
    , m_imageOpacity(percentSlider(Text::WatermarkOpacity, 0))
    , m_textPlace(new QButtonGroup(this))
    , m_imagePlace(new QButtonGroup(this))
    , m_chooseImage(plainButton(Text::ChooseImage(), [this] { chooseImage(); }))
    , m_removeImage(plainButton(Text::RemoveImage(), [this] { removeImage(); }))
{
    setWindowTitle(Text::WatermarksTitle());
    m_text->setMinimumWidth(22 * fontMetrics().horizontalAdvance('0'));
    m_style->setAccessibleName(Text::WatermarkFontStyle());
    m_color->setAccessibleName(Text::WatermarkColor());
    m_sample->setAlignment(Qt::AlignCenter);
    // Without this, the label would ask for the size of its current pixmap, and the window
    // couldn't be made smaller again.
    m_sample->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_sample->setMinimumHeight(14 * fontMetrics().height());
    // Also connects the percentage labels to their sliders, so this has to come before reload()
    // sets the first values.
    m_settings = settings();

    auto *line = new KVColorView(&KVAppearance::dividerColor);
    line->setFixedWidth(1);
    QVBoxLayout *column = windowColumn();
    column->addWidget(m_sample, 1);
    column->addWidget(m_settings);
    auto *across = new QHBoxLayout(this);
    across->setContentsMargins({});
    across->setSpacing(0);
    across->addWidget(listAndButtons());
    across->addWidget(line);
    across->addLayout(column, 1);
    resize(112 * fontMetrics().horizontalAdvance('0'), 40 * fontMetrics().height());
    // Connected before the first reload, which already relies on m_isFilling to keep the stored
    // preset unchanged.
    connectControls();
    reload(0);
}

QWidget *TavWatermarkPresetsGUI::listAndButtons()
{
    m_list->setAccessibleName(Text::WatermarksTitle());
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->viewport()->setAutoFillBackground(false);
    // Makes the list send a signal for its context menu, which showListMenu() answers.
    m_list->setContextMenuPolicy(Qt::CustomContextMenu);
    const QList<QWidget *> buttons = addAndRemoveButtons(m_list,
        {Text::AddWatermark, [this] { addPreset(); }}, {Text::RemoveWatermark, [this] { removePreset(); }});

    auto *side = new QWidget;
    auto *column = new QVBoxLayout(side);
    column->setContentsMargins(8, 8, 8, 8);
    column->addWidget(m_list, 1);
    column->addLayout(buttonLine(buttons, {}));
    side->setMinimumWidth(11 * fontMetrics().horizontalAdvance('0'));
    side->setMaximumWidth(26 * fontMetrics().horizontalAdvance('0'));
    return side;
}

QWidget *TavWatermarkPresetsGUI::settings()
{
    using Row = SettingRow;
    return settingsPane({
        {{Text::WatermarkText,
            {
                Row::titled(Text::WatermarkText(), m_text),
                Row::titled(Text::WatermarkFont(), m_font),
                Row::titled(Text::WatermarkFontStyle(), sideBySide({m_style, m_color})),
                Row::titled(Text::WatermarkSize(), withPercent(m_textSize)),
                Row::titled(Text::WatermarkOpacity(), withPercent(m_textOpacity)),
                Row::titled(Text::WatermarkPlace(), placeGrid(m_textPlace)),
            }}},
        {{Text::WatermarkImage,
            {
                Row::titled(Text::WatermarkImage(), sideBySide({m_chooseImage, m_removeImage})),
                Row::titled(Text::WatermarkSize(), withPercent(m_imageSize)),
                Row::titled(Text::WatermarkOpacity(), withPercent(m_imageOpacity)),
                Row::titled(Text::WatermarkPlace(), placeGrid(m_imagePlace)),
            }}},
    });
}

void TavWatermarkPresetsGUI::connectControls()
{
    const auto save = [this] { saveCurrentPresetChanges(); };
    connect(m_list, &QListWidget::currentRowChanged, this, [this] { displayPreset(); });
    // Comes after people edit a name in the list. Because reload() blocks the list's signals while
    // it adds rows, filling the list doesn't count as renaming.
    connect(m_list, &QListWidget::itemChanged, this,
        [this](const QListWidgetItem *item) { renamePreset(m_list->row(item)); });
    connect(m_list, &QWidget::customContextMenuRequested, this, &TavWatermarkPresetsGUI::showListMenu);
    // This signal comes only from typing, not from setText(). The font, style and slider signals
    // also come when code changes the value, which is why saving checks m_isFilling.
    connect(m_text, &QLineEdit::textEdited, this, save);
    // The styles are replaced first, so that the saved style is one of the new family and not of
    // the former one.
    connect(m_font, &QFontComboBox::currentFontChanged, this, [this] {
        updateStyles();
        saveCurrentPresetChanges();
    });
    connect(m_style, &QComboBox::currentIndexChanged, this, save);
    connect(m_color, &TavColorWell::colorChosen, this, save);
    for (QSlider *slider : {m_textSize, m_textOpacity, m_imageSize, m_imageOpacity})
        connect(slider, &QSlider::valueChanged, this, save);
    for (QButtonGroup *places : {m_textPlace, m_imagePlace})
        connect(places, &QButtonGroup::idClicked, this, save);
}

// Gives -1 if no row is selected; callers check for it before they use it as a place in the
// engine's list.
int TavWatermarkPresetsGUI::selectedPreset() const
{
    return m_list->currentRow();
}

// Builds the list again from the engine and selects a row. A row past the end becomes the last
// one: after the last of three presets is deleted, 2 becomes 1. With no presets left, the row is
// -1 and nothing is selected.
void TavWatermarkPresetsGUI::reload(qsizetype select)
{
    {
        // Setting the flags of a new row would otherwise send itemChanged, and each of these would
        // schedule a rename and another reload.
        const QSignalBlocker quiet(m_list);
        m_list->clear();
        for (const QVariantMap &preset : engine().presets()) {
            auto *row = new QListWidgetItem(preset.value(WatermarkKey::Name).toString(), m_list);
            row->setFlags(row->flags() | Qt::ItemIsEditable);
            row->setSizeHint({0, fontMetrics().height() + 8});
        }
    }
    m_list->setCurrentRow(int(qMin<qsizetype>(select, m_list->count() - 1)));
    // Needed although a new selection already calls this: if the list is empty, the current row
    // doesn't change, and the controls would keep showing the old preset.
    displayPreset();
}

void TavWatermarkPresetsGUI::addPreset()
{
    // Selects the new preset at the row the engine returns and opens its name for editing right
    // away.
    reload(engine().addPreset({}, Text::NewWatermark()));
    m_list->setFocus();
    m_list->editItem(m_list->currentItem());
}

// Renames later, because the list is still processing the edited row. During::Always also works while a modal
// dialog is open, from which people may have opened this editor.
void TavWatermarkPresetsGUI::renamePreset(int row)
{
    const QString name = m_list->item(row)->text().trimmed();
    // An empty name isn't passed on; reloading brings back the old name from the engine.
    // Otherwise, the row to select is the one that renamePreset() returns.
    RunLoop::after(
        0, this, [=, this] { reload(name.isEmpty() ? row : engine().renamePreset(row, name)); },
        RunLoop::During::Always);
}

void TavWatermarkPresetsGUI::removePreset()
{
    const int place = selectedPreset();
    if (place < 0
        || !confirm(Text::RemoveWatermarkQuestion(m_list->item(place)->text()), Text::RemoveWatermarkNote(),
            Text::Delete))
        return;
    engine().deletePreset(place);
    // The same place now holds the preset that followed the deleted one, and reload() handles the
    // case in which it was the last.
    reload(place);
}

void TavWatermarkPresetsGUI::showListMenu(const QPoint &place)
{
    const QListWidgetItem *item = m_list->itemAt(place);
    // A click below the last row opens no menu.
    if (!item)
        return;
    QMenu menu;
    // The row is copied into the action, so the menu duplicates the clicked preset even if another
    // one is selected.
    const int row = m_list->row(item);
    menu.addAction(Text::MenuDuplicate(), this, [=, this] { reload(engine().duplicatePreset(row)); });
    menu.exec(m_list->viewport()->mapToGlobal(place));
}

// Copies the selected preset into all controls. Without a selection, the map is empty, so the
// controls get their defaults and are disabled.
void TavWatermarkPresetsGUI::displayPreset()
{
    const int place = selectedPreset();
    const QVariantMap preset = place < 0 ? QVariantMap() : engine().presets().at(place);
    // Setting a control sends signals that lead to saving. Without this flag, the first change
    // would write a mix of new and old values into the preset. It is reset when the function
    // returns.
    const QScopedValueRollback filling(m_isFilling, true);
    m_settings->setEnabled(place >= 0);
    m_text->setText(preset.value(WatermarkKey::Text).toString());
    // If the font is missing, show the one that replaces it.
    const QFontInfo font(QFont(preset.value(WatermarkKey::FontName, "Papyrus").toString()));
    m_font->setCurrentFont(QFont(font.family()));
    // The styles must be listed before one is chosen, because setCurrentText() on a menu that
    // isn't editable only finds existing entries.
    updateStyles();
    const QString style = preset.value(WatermarkKey::FontStyle).toString();
    m_style->setCurrentText(style.isEmpty() ? font.styleName() : style);
    const auto color = RgbColor::fromText(preset.value(WatermarkKey::TextColor).toString());
    m_color->setColor(color ? color->toQColor() : QColor(Qt::white));
    // Percentages are stored as fractional numbers but sliders take whole ones, so 34.6 shows as
    // 35. The default applies only if the key is missing.
    const auto percent = [&](const QString &key, int byDefault) {
        return qRound(preset.value(key, byDefault).toDouble());
    };
    m_textSize->setValue(percent(WatermarkKey::TextSizePercent, 35));
    m_textOpacity->setValue(percent(WatermarkKey::TextOpacity, 100));
    m_imageSize->setValue(percent(WatermarkKey::ImageSizePercent, 50));
    m_imageOpacity->setValue(percent(WatermarkKey::ImageOpacity, 100));
    // A missing place reads as 0, the top left. A number without a button changes nothing.
    const auto choose = [&](QButtonGroup *places, const QString &key) {
        if (QAbstractButton *button = places->button(preset.value(key).toInt()))
            button->setChecked(true);
    };
    choose(m_textPlace, WatermarkKey::TextPlace);
    choose(m_imagePlace, WatermarkKey::ImagePlace);
    const QString image = preset.value(WatermarkKey::ImageName).toString();
    // A long name is shortened in the middle to 160 pixels, which keeps its suffix visible; the
    // tooltip has the full name.
    m_chooseImage->setText(
        image.isEmpty() ? Text::ChooseImage() : fontMetrics().elidedText(image, Qt::ElideMiddle, 160));
    m_chooseImage->setToolTip(image);
    m_removeImage->setEnabled(!image.isEmpty());
    updateSample();
}

// Clearing and refilling the menu would send changes of the style and save each of them. The
// signals are blocked, so callers save or choose a style themselves.
void TavWatermarkPresetsGUI::updateStyles()
{
    const QSignalBlocker quiet(m_style);
    m_style->clear();
    m_style->addItems(QFontDatabase::styles(m_font->currentFont().family()));
}

// Collects what the controls show. The names of the preset and of its image are missing on
// purpose, as they change only through the engine's own calls for renaming and for setting or
// removing an image.
QVariantMap TavWatermarkPresetsGUI::currentSettings() const
{
    constexpr int sizeInPixels = 42; // for programs that don't support percentages
    return {
        {WatermarkKey::Text, m_text->text()},
        {WatermarkKey::TextSizePercent, double(m_textSize->value())},
        {WatermarkKey::TextSize, sizeInPixels},
        {WatermarkKey::FontName, m_font->currentFont().family()},
        {WatermarkKey::FontStyle, m_style->currentText()},
        {WatermarkKey::TextOpacity, double(m_textOpacity->value())},
        {WatermarkKey::TextColor, RgbColor::fromQColor(m_color->color()).toText()},
        {WatermarkKey::TextPlace, m_textPlace->checkedId()},
        {WatermarkKey::ImageOpacity, double(m_imageOpacity->value())},
        {WatermarkKey::ImageSizePercent, double(m_imageSize->value())},
        {WatermarkKey::ImagePlace, m_imagePlace->checkedId()},
    };
}

void TavWatermarkPresetsGUI::saveCurrentPresetChanges()
{
    // Does nothing while displayPreset() fills the controls, or if there is no preset to save to.
    if (m_isFilling || selectedPreset() < 0)
        return;
    engine().changePreset(selectedPreset(), currentSettings());
    updateSample();
}

void TavWatermarkPresetsGUI::updateSample()
{
    // Painted once and kept, because this function runs at every step of a slider.
    static const QImage plain = samplePicture();
    const int place = selectedPreset();
    // Shows the plain picture if no preset is selected or if the engine returns a null image.
    const QImage marked = place < 0 ? QImage() : engine().watermarkImage(plain, engine().presets().at(place));
    // Scales to physical pixels to stay sharp. At a ratio of 1.5, a label of 400 by 300 gets a
    // picture of 600 by 400 pixels, and setting the ratio on the pixmap below makes it appear 400
    // wide.
    const double ratio = devicePixelRatio();
    QPixmap shown = QPixmap::fromImage(
        (marked.isNull() ? plain : marked)
            .scaled(m_sample->size() * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    shown.setDevicePixelRatio(ratio);
    m_sample->setPixmap(shown);
}

void TavWatermarkPresetsGUI::resizeEvent(QResizeEvent *event)
{
    ToolWindow::resizeEvent(event);
    layout()->activate(); // gives the sample its new size first
    updateSample();
}

void TavWatermarkPresetsGUI::chooseImage()
{
    // Builds the list of patterns that the file dialog expects in parentheses, such as (*.png
    // *.jpg), from the formats Qt can read here.
    QStringList patterns;
    for (const QByteArray &format : QImageReader::supportedImageFormats())
        patterns << "*." + format;
    const int place = selectedPreset();
    const QString path = QFileDialog::getOpenFileName(
        this, Text::SelectWatermarkImage(), {}, Text::ImageFiles() + " (" + patterns.join(' ') + ')');
    if (path.isEmpty() || place < 0)
        return;
    // On failure, returns before the settings are stored, and the controls stay as they are.
    if (const Result error = engine().setImage(place, path))
        return ioErrorNameRef(Text::ToUseImage, error, path);
    engine().changePreset(place, currentSettings());
    // Brings the new image name, the button for removing it and the sample up to date.
    displayPreset();
}

void TavWatermarkPresetsGUI::removeImage()
{
    // The button is enabled only for a preset with an image, so a row is selected here.
    engine().removeImage(selectedPreset());
    displayPreset();
}

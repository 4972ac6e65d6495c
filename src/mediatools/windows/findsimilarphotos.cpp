/*
 * Takes a reference picture from a catalog item, a dropped picture or a file, lets people choose
 * what counts as similar, and starts a search with it. The picture goes through setupGUIWithImage
 * whatever its source, which sets m_reference and enables Find if there is one. Files are first
 * read by the job m_reading. The menu with the kind of similarity picks the page of options, and
 * startFindSimilars turns the choices into a PictureTask for findPictures. One shared window
 * serves the commands, so its choices last until the program ends.
 */
#include "mediatools/windows/findsimilarphotos.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemwindows.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/displays/dropimageview.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/formats/jpegdata.h"
#include "core/text/common.texts.h"
#include "mediatools/similarity/similarphotos.h"
#include "mediatools/tagging/scenedetectorengine.h"
#include "mediatools/windows/analysis.texts.h"
#include "mediatools/windows/similar.texts.h"
#include "metadata/ondisk/finderitem.h"
#include "search/windows/query.texts.h"
#include "search/windows/searchscope.h"
#include "search/windows/windows.texts.h"
#include "vision/vision.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileInfo>
#include <QPushButton>
#include <QSlider>
#include <QStackedWidget>
#include <QUrl>

static const Pref<int> scopePosition{"fSimilarCatSelIdx", 0};
static const Pref<QStringList> selectedCatalogs{"selCatsForSimilarS"};

namespace {
enum ColorMode { Primary, MostUsed }; // indexes in the menus, like those below
enum ColorMatch { Exact, Similar };

QSlider *sliderFrom(int least, int most, int value)
{
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setRange(least, most);
    // The added 1 keeps the steps above zero for short ranges: from 1 to 10, they are 9 / 20 + 1 =
    // 1 and 9 / 5 + 1 = 2; from 100 to 1200, they are 56 and 221.
    slider->setSingleStep((most - least) / 20 + 1);
    slider->setPageStep((most - least) / 5 + 1);
    slider->setValue(value);
    slider->setMinimumWidth(24 * slider->fontMetrics().horizontalAdvance('0'));
    return slider;
}

// Labels both ends of the slider.
SettingRow endsOf(QSlider *slider, TextID left, TextID right)
{
    // Slider and labels get the same fixed width, so that the labels stand under the ends of the
    // slider. The empty lead in the returned row takes up the space to their left.
    slider->setFixedWidth(30 * slider->fontMetrics().horizontalAdvance('0'));
    auto *ends = new QWidget;
    ends->setFixedWidth(slider->width());
    auto *line = new QHBoxLayout(ends);
    line->setContentsMargins({});
    line->addWidget(smallPrint(left()));
    line->addStretch();
    line->addWidget(smallPrint(right()));
    return {new QWidget, ends};
}

// Stacks the rows from the top. A row without a control gives its whole width to the lead, and the
// strut keeps such a row at least as high as a line of text plus 6 pixels.
QWidget *pageOf(std::initializer_list<SettingRow> rows)
{
    auto *page = new QWidget;
    auto *lines = new QVBoxLayout(page);
    lines->setContentsMargins({});
    lines->setSpacing(6);
    for (const SettingRow &row : rows) {
        auto *line = new QHBoxLayout;
        line->addStrut(page->fontMetrics().height() + 6);
        line->addWidget(row.lead, 1);
        if (row.control)
            line->addWidget(row.control);
        lines->addLayout(line);
    }
    lines->addStretch();
    return page;
}
}

VXFindSimilarPhotos::VXFindSimilarPhotos()
    : ToolWindow({"findSimilarFrame"})
    , m_itemImageField(new KVDragDropImageView)
    , m_itemNameField(new ElidedLabel)
    , m_similarKindMenu(
          popUpOf({vision().can(VisionEngine::Features) ? Text::SimilarContent : Text::SimilarPicture,
              Text::SharedColors, Text::SharedTags}))
    , m_optionsTabView(new QStackedWidget)
    , m_howSimilarSlider(sliderFrom(100, 1200, int(SimilarPhotos().factor)))
    , m_colorFinderColorSelector(popUpOf({Text::PrimaryColor, Text::MostUsedColors}, MostUsed))
    , m_colorFinderOptionSelector(popUpOf({Text::ExactlyTheSame, Text::SimilarColors}, Similar))
    , m_autoTagsNumMatchesSlider(sliderFrom(1, 10, 1))
    , m_autoTagsEngineNameField(new QLabel)
    , m_scope(new SearchScope(SearchScope::Offers::CatalogContents))
    , m_findButton(plainButton(Text::Find(), [this] { startFindSimilars(); }))
{
    setWindowTitle(Text::FindSimilarPhotos());
    m_itemImageField->vextalItemDropped = [this](const VextalItem &item) {
        setupGUIWithImage(item.thumbnail(), item.name());
    };
    m_itemImageField->imageDropped = [this](const QImage &image, const QString &name) {
        setupGUIWithImage(image, name);
    };
    m_itemImageField->imageFileDropped = [this](const QString &path) { findPhotosSimilarToFile(path); };
    // Restores both settings before `changed` is set, so that restoring the first can't overwrite
    // the second before it has been read.
    m_scope->setSelectedCatalogs(selectedCatalogs.get());
    m_scope->setPosition(scopePosition.get());
    m_scope->changed = [this] {
        selectedCatalogs.set(m_scope->selectedCatalogs());
        scopePosition.set(m_scope->position());
    };
    addOptions();
    connect(m_similarKindMenu, &QComboBox::currentIndexChanged, this, [this] { compareKindMenuChanged(); });
    Notifications::center().observe(
        Notify::TaggingEnginesChanged, this, [this] { compareKindMenuChanged(); });

    QPushButton *cancel = plainButton(Text::Cancel(), [this] { close(); });
    setDialogButtons(m_findButton, cancel);
    m_itemNameField->setAlignment(Qt::AlignCenter);
    auto *picture = new QVBoxLayout;
    picture->addWidget(m_itemImageField, 1);
    picture->addWidget(m_itemNameField);
    auto *both = new QHBoxLayout;
    both->setSpacing(betweenColumns);
    both->addLayout(picture);
    both->addWidget(settingsPane({{{Text::WhatIsSimilar,
        {
            SettingRow::titled(Text::LookFor(), m_similarKindMenu),
            {m_optionsTabView},
            SettingRow::titled(Text::LookIn(), m_scope),
        }}}}));
    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(both);
    column->addLayout(buttonLine({}, {cancel, m_findButton}));
    setupGUIWithImage({}, {});
}

// Adds one page of options for each kind of similarity. Their order must be that of the entries in
// m_similarKindMenu, because the index of the menu becomes the index of the page.
void VXFindSimilarPhotos::addOptions()
{
    auto *matches = new QLabel;
    matches->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    matches->setFixedWidth(3 * matches->fontMetrics().horizontalAdvance('0'));
    const auto showMatches = [matches](int number) { matches->setNum(number); };
    connect(m_autoTagsNumMatchesSlider, &QSlider::valueChanged, matches, showMatches);
    showMatches(m_autoTagsNumMatchesSlider->value());

    m_autoTagsNumMatchesSlider->setAccessibleName(Text::TagsInCommon());
    m_optionsTabView->addWidget(pageOf({
        SettingRow::titled(Text::HowSimilar(), m_howSimilarSlider),
        endsOf(m_howSimilarSlider, Text::NearlyTheSame, Text::RoughlyAlike),
    }));
    m_optionsTabView->addWidget(pageOf({
        SettingRow::titled(Text::ColorsToCompare(), m_colorFinderColorSelector),
        SettingRow::titled(Text::HowSimilar(), m_colorFinderOptionSelector),
    }));
    m_optionsTabView->addWidget(pageOf({
        SettingRow::titled(Text::TagsInCommon(), sideBySide({m_autoTagsNumMatchesSlider, matches})),
        {m_autoTagsEngineNameField},
    }));
}

// Also runs when the tagging engines change, to show the name of the new engine if the page for
// tags is open. If no engine has a name to show, the field is emptied.
void VXFindSimilarPhotos::compareKindMenuChanged()
{
    const int kind = m_similarKindMenu->currentIndex();
    m_optionsTabView->setCurrentIndex(kind);
    if (kind != SimilarPhotos::Tags)
        return; // getting the name would load the engine
    const QString engine = QSRSceneDetectorEngine::sharedController().displayNameOfActiveEngine();
    m_autoTagsEngineNameField->setText(engine.isNull() ? QString() : Text::TagsBy(engine));
}

// Makes the image the reference, or clears the reference if the image is null, which disables
// Find. Stopping m_reading first keeps a file that is still being read from replacing this newer
// picture later.
void VXFindSimilarPhotos::setupGUIWithImage(const QImage &image, const QString &name)
{
    m_reading.stop();
    m_reference = image.isNull() ? image : onWhite(image); // thumbnails have a white background, too
    m_itemImageField->setImage(m_reference);
    m_itemNameField->setText(name);
    m_findButton->setEnabled(!m_reference.isNull());
}

void VXFindSimilarPhotos::findPhotosSimilarToFile(const QString &path)
{
    // Clears the old picture at once, so that nobody searches with it while the file is read. This
    // has to come before the start, because setupGUIWithImage stops m_reading.
    setupGUIWithImage({}, QFileInfo(path).fileName());
    // Use the same picture that a catalog would store.
    m_reading.start([=, this](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const QImage picture =
            VextalFinderItem::itemWithURL(QUrl::fromLocalFile(path), isWanted)->thumbnail();
        const QString name = QFileInfo(path).fileName();
        // A file without a picture leaves the reference null, so Find stays disabled and a message
        // takes the place of the name.
        return [=, this] { setupGUIWithImage(picture, picture.isNull() ? Text::NoPictureIn(name) : name); };
    });
}

// Reads the options of all three pages, whichever is showing. The cast to Kind needs the menu
// entries in the order of that enum's values.
SimilarPhotos VXFindSimilarPhotos::chosenSearch() const
{
    return {
        .reference = m_reference,
        .kind = SimilarPhotos::Kind(m_similarKindMenu->currentIndex()),
        .factor = double(m_howSimilarSlider->value()),
        .mostUsedColors = m_colorFinderColorSelector->currentIndex() == MostUsed,
        .exactColors = m_colorFinderOptionSelector->currentIndex() == Exact,
        .tagMatches = m_autoTagsNumMatchesSlider->value(),
    };
}

void VXFindSimilarPhotos::startFindSimilars()
{
    // The scope may be invalid although Find is enabled, since the button depends on the picture
    // alone.
    if (m_reference.isNull() || !m_scope->isValid())
        return;
    const std::optional<PictureTask> task = chosenSearch().task();
    if (!task)
        return displayMessageAndInformation(Text::PictureHasNoTags(), Text::PictureHasNoTagsNote());
    // Takes copies of the task and the catalogs and doesn't capture the window, so later changes
    // to the choices don't affect a search that is about to start.
    const auto search = [task = *task, catalogs = m_scope->catalogs()] {
        findPictures({catalogs.begin(), catalogs.end()}, {.title = Text::FindingSimilarPhotos()}, task);
    };
    RunLoop::after(0, this, search); // not inside an event handler of this window
}

static VXFindSimilarPhotos &sharedWindow()
{
    static auto *const window = new VXFindSimilarPhotos;
    return *window;
}

// Shows the window with the picture of the item. A loose file is read from disk instead, as if
// people had dropped it here. A null item empties the window, so that people can choose a picture
// there.
void VXFindSimilarPhotos::showFindSimilarWindowForItem(const ItemRef &item)
{
    if (item && item->isLooseFile())
        return showFindSimilarWindowForFile(item->currentPath(false));
    sharedWindow().setupGUIWithImage(
        item ? item->thumbnail() : QImage(), item && item->hasPhotoThumbnail() ? item->name() : QString());
    sharedWindow().showGUI();
}

void VXFindSimilarPhotos::showFindSimilarWindowForFile(const QString &path)
{
    sharedWindow().findPhotosSimilarToFile(path);
    sharedWindow().showGUI();
}

void offerFindSimilarPhotos(QObject *owner)
{
    Commands::offer(owner, "openFindSimilarPhotos", [] {
        VXFindSimilarPhotos::showFindSimilarWindowForItem(ask<ItemWindows>()->frontmostSelection().value(0));
    });
}

static bool hasPicture(const VextalItem &item)
{
    return item.hasPhotoThumbnail();
}

// Takes the first item that has a picture: with a selection of a document without one, photo A and
// photo B, photo A becomes the reference. If none has one, nothing opens.
static void findPhotosSimilarTo(const ItemRequest &request)
{
    const auto first =
        std::ranges::find_if(request.items, [](const ItemRef &item) { return hasPicture(*item); });
    if (first != request.items.end())
        VXFindSimilarPhotos::showFindSimilarWindowForItem(*first);
}

std::span<const ItemCommand> findSimilarCommands()
{
    // Static, because the returned span points to these rows and doesn't own them.
    static const ItemCommand rows[] = {
        {"findSimilarPhotos", Text::MenuFindSimilarPhotos, MenuPlace(Text::PhotoContentMenu), any<hasPicture>,
            findPhotosSimilarTo},
    };
    return rows;
}

/*
 * Builds the window for a search for duplicates and turns its controls into the parameters of that
 * search. The check boxes, the size and its unit are kept in settings as people change them, and
 * chosenSearch() reads them from there; the mode, scope, key and kind of file come from the
 * controls themselves. Find collects the parameters, hides the window and starts the search from
 * the event loop. The selected catalogs are stored at each change, but the position of the scope
 * only when the window hides or the application quits.
 */
#include "search/windows/duplicateswindow.h"

#include "controls/commands/commands.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/fields/decimalvalidator.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/runloop.h"
#include "core/text/common.texts.h"
#include "search/duplicates/duplicatesearch.h"
#include "search/findduplicates.h"
#include "search/windows/searchscope.h"
#include "search/windows/windows.texts.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

static const Pref<bool> findDupSize{"findDupSize", true};
static const Pref<bool> findDupCrDate{"findDupCrDate", false}; // copies get their own date
static const Pref<bool> findDupModDate{"findDupModDate", true};
static const Pref<bool> findDupFilterSize{"findDupFilterSize", false};
static const Pref<double> findDupMinSize{"findDupMinSize", 0};
// A position in the menu of units and in the table of leastBytes(), where 1 stands for kilobytes.
static const Pref<int> sizeUnit{"findDuplicatesFileSizeUnitSelector", 1};
static const Pref<int> scopePosition{"fDupCatSelIdx", 0};
static const Pref<QStringList> selectedCatalogs{"selectedCatsForDupSearch"};

namespace {
// The separator takes position 2, so the folders come at 3.
enum Mode { DuplicateFiles, UniqueFiles, DuplicateFolders = 3 }; // positions in the menu, like those below

QWidget *sizeField()
{
    auto *number = new QLineEdit(DecimalValidator::textOf(findDupMinSize.get()));
    number->setValidator(new DecimalValidator(number));
    // textEdited is only emitted for changes by people, not by setText(). Text that isn't a number
    // is stored as 0.
    QObject::connect(number, &QLineEdit::textEdited, number,
        [](const QString &text) { findDupMinSize.set(DecimalValidator::valueOf(text).value_or(0)); });
    number->setAccessibleName(Text::SkipSmallerFiles());
    number->setFixedWidth(10 * number->fontMetrics().horizontalAdvance('0'));
    number->setAlignment(Qt::AlignRight);
    QComboBox *unit =
        popUpOf({Text::UnitBytes, Text::UnitKilobytes, Text::UnitMegabytes, Text::UnitGigabytes});
    unit->setAccessibleName(Text::UnitOfSize());
    sizeUnit.follow(unit, [unit](int place) { unit->setCurrentIndex(place); });
    // activated is only emitted when people choose, so setting the index above doesn't write the
    // setting again.
    QObject::connect(unit, &QComboBox::activated, unit, [](int place) { sizeUnit.set(place); });
    return sideBySide({number, unit});
}

// The minimum size in bytes, or 0 if the box is off or the stored unit isn't one of the four. For
// example, 1.5 with unit 2 gives 1500000.
quint64 leastBytes()
{
    static constexpr double units[] = {1, 1e3, 1e6, 1e9}, most = 1e18;
    const int unit = sizeUnit.get();
    const bool isKnown = unit >= 0 && unit < int(std::size(units));
    if (!findDupFilterSize.get() || !isKnown)
        return 0;
    // The result of converting a double outside the range of quint64 is undefined, so the size is
    // limited first; 1e18 still fits.
    return quint64(std::round(std::clamp(findDupMinSize.get() * units[unit], 0.0, most)));
}
}

QSRFindDuplicatesController::QSRFindDuplicatesController()
    : ToolWindow(keys)
    , m_globalModeSelector(popUpOf({Text::DuplicateFiles, Text::FilesWithoutDuplicate}))
    , m_scope(new SearchScope(SearchScope::Offers::CatalogContents))
    , m_sameSelector(popUpOf({Text::SameName, Text::SameNameNoExtension, Text::SameFileCheck, Text::SameIsrc,
          Text::SameBroadcastWave}))
    , m_fileTypeSelector(
          popUpOf({Text::AllFiles, Text::OnlyPhotos, Text::OnlyMovies, Text::OnlyAudio, Text::OnlyMedia}))
{
    setWindowTitle(Text::FindDuplicatesTitle());
    m_globalModeSelector->insertSeparator(m_globalModeSelector->count());
    m_globalModeSelector->addItem(Text::DuplicateFolders());
    // modeSelectorChanged() uses m_fileTypeSelectorLabel, which is set further down, so the mode
    // mustn't change before that.
    connect(m_globalModeSelector, &QComboBox::currentIndexChanged, this, [this] { modeSelectorChanged(); });
    m_scope->setSelectedCatalogs(selectedCatalogs.get());
    m_scope->setPosition(scopePosition.get());
    // Set after the stored selection has been restored, so that restoring it here doesn't store it
    // again.
    m_scope->changed = [this] { selectedCatalogs.set(m_scope->selectedCatalogs()); };

    const SettingRow fileType = SettingRow::titled(Text::KindOfFile(), m_fileTypeSelector);
    m_fileTypeSelectorLabel = fileType.lead;
    QWidget *pane = settingsPane({{
        {Text::WhatToFind,
            {
                SettingRow::titled(Text::LookFor(), m_globalModeSelector),
                SettingRow::titled(Text::LookIn(), m_scope),
                fileType,
                {bound(new QCheckBox(Text::SkipSmallerFiles()), findDupFilterSize), sizeField()},
            }},
        {Text::WhatDuplicatesShare,
            {
                SettingRow::titled(Text::CompareBy(), m_sameSelector),
                SettingRow::checkBox(Text::SameSizeToo, findDupSize),
                SettingRow::checkBox(Text::SameModificationDateToo, findDupModDate),
                SettingRow::checkBox(Text::SameCreationDateToo, findDupCrDate)
                    .withNote(Text::CopiesHaveOwnDates),
            }},
    }});
    QPushButton *find = plainButton(Text::Find(), [this] { findDuplicatesButtonHit(); });
    QPushButton *cancel = plainButton(Text::Cancel(), [this] { close(); });
    setDialogButtons(find, cancel);
    QVBoxLayout *column = windowColumn(this);
    // Keeps the window at the size its contents need, so it shrinks and grows when
    // modeSelectorChanged() hides and shows a row. The strut keeps the width from falling below 64
    // digits.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addStrut(64 * fontMetrics().horizontalAdvance('0'));
    column->addWidget(pane);
    column->addLayout(buttonLine({}, {cancel, find}));
}

void QSRFindDuplicatesController::modeSelectorChanged()
{
    const bool isOfFolders = m_globalModeSelector->currentIndex() == DuplicateFolders;
    m_fileTypeSelector->setVisible(!isOfFolders);
    m_fileTypeSelectorLabel->setVisible(!isOfFolders);
    m_sameSelector->setEnabled(!isOfFolders);
    // Folders are compared by name. The earlier choice isn't restored when people return to files.
    if (isOfFolders)
        m_sameSelector->setCurrentIndex(int(DuplicateKey::Name));
}

dupSearchParamBlock QSRFindDuplicatesController::chosenSearch() const
{
    const int mode = m_globalModeSelector->currentIndex();
    const bool isOfFolders = mode == DuplicateFolders;
    // The order of the menus must agree with DuplicateKey and DuplicateKind, the latter counted
    // from 1. The hidden menu of file kinds keeps its choice, so a search for folders passes All
    // instead.
    return {
        .catalogs = m_scope->catalogs(),
        .uniqueOnly = mode == UniqueFiles,
        .foldersOnly = isOfFolders,
        .key = DuplicateKey(m_sameSelector->currentIndex()),
        .sameSize = findDupSize.get(),
        .sameCreationDate = findDupCrDate.get(),
        .sameModificationDate = findDupModDate.get(),
        .fileKind = isOfFolders ? DuplicateKind::All : DuplicateKind(m_fileTypeSelector->currentIndex() + 1),
        .minSize = leastBytes(),
    };
}

void QSRFindDuplicatesController::findDuplicatesButtonHit()
{
    setFocus(); // so that the size field stores what people typed
    // The search gets its own copy of these choices, so later changes in the controls don't affect
    // it.
    const dupSearchParamBlock what = chosenSearch();
    hide();
    Commands::run("showMainWindow"); // it shows the results
    RunLoop::after(0, this, [what] { findDuplicatesSearch(what); }); // not while this window handles an event
}

void QSRFindDuplicatesController::showEvent(QShowEvent *event)
{
    m_scope->setSelectedCatalogs(selectedCatalogs.get());
    ToolWindow::showEvent(event);
}

void QSRFindDuplicatesController::hideEvent(QHideEvent *event)
{
    // Find and Cancel both lead here, as closing a window hides it.
    saveScope();
    ToolWindow::hideEvent(event);
}

void QSRFindDuplicatesController::saveScope() const
{
    scopePosition.set(m_scope->position());
}

/*
 * Lets people set up contact sheets for one or more videos, with a live preview. The controls are
 * bound to stored preferences, so a change travels from a control to its preference and from
 * there, through an observer, to a redraw of the preview. chosenLook() reads the same preferences
 * for the preview and for the final sheets, which keeps the two alike. Accepting fills m_sheets
 * with the look, the format and, where one is needed, a destination; the sheets themselves aren't
 * written here.
 */
#include "export/windows/moviesheetdialog.h"

#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/savedialog.h"
#include "controls/fields/colorwell.h"
#include "controls/look/itemicons.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingspane.h"
#include "core/text/common.texts.h"
#include "export/windows/sheetparts.h"
#include "export/windows/sheets.texts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileInfo>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

namespace {
const Pref<int> columnsOfFrames{"QSRMCSNumColumns", 3, {1, 10}}, rowsOfFrames{"QSRMCSNumRows", 5, {1, 20}};
const Pref<QString> formatOfSheets{"QSRMCSFormat", "JPEG"};
const Pref<int> titleOfSheets{"QSRMCSTitle", MovieSheetLook::FileName, {0, MovieSheetLook::FullPath}};
const Pref<bool> showsMovieDetails{"QSRMCSDetails", true}, showsFrameTimes{"QSRMCSTimes", true};
const Pref<bool> hasFrameShadows{"QSRMCSShadows", true}, hasFrameBorders{"QSRMCSBorders", false};
const Pref<bool> liesBesideMovie{"QSRMCSBesideMovie", true};
const Pref<int> sideOfText{"QSRMCSTextSide", 1, {0, 2}}, sideOfTimes{"QSRMCSTimeSide", 0, {0, 2}};
const Pref<QString> movieSheetFooter{"mcsFooterText"};
const Pref<RgbColor> movieSheetColor{"MCSBGColor", {1, 1, 1}}, movieSheetTextColor{"MCSTextColor", {0, 0, 0}};

const QStringList formatNames = {"JPEG", "TIFF", "PNG"}; // in the order of SheetFormat

// Reads the preferences anew at each call and returns a copy that callers may alter, as
// showPreview() does with the rows.
MovieSheetLook chosenLook()
{
    return {.rows = rowsOfFrames.get(),
        .columns = columnsOfFrames.get(),
        .background = movieSheetColor.get().toQColor(),
        .title = MovieSheetLook::Title(titleOfSheets.get()),
        .showsDetails = showsMovieDetails.get(),
        .footer = movieSheetFooter.get(),
        .textColor = movieSheetTextColor.get().toQColor(),
        .textSide = sideOf(sideOfText),
        .showsTimes = showsFrameTimes.get(),
        .timeSide = sideOf(sideOfTimes),
        .hasShadows = hasFrameShadows.get(),
        .hasBorders = hasFrameBorders.get()};
}

QComboBox *movieFormatMenu()
{
    auto *menu = new QComboBox;
    menu->addItems(formatNames);
    menu->setCurrentText(formatOfSheets.get());
    // textActivated comes only from people's choices, not from setCurrentText(). The name is
    // stored, not the index; an unknown stored name leaves the first entry, JPEG, selected.
    QObject::connect(
        menu, &QComboBox::textActivated, menu, [](const QString &name) { formatOfSheets.set(name); });
    return menu;
}
}

// The list mustn't be empty, because the first movie supplies the heading, the data for the
// preview and the suggested file name.
QSRMovieContactSheet::QSRMovieContactSheet(const ItemList &movies, QWidget *parent)
    : QDialog(parent)
    , m_movies(movies)
    , m_preview(new QLabel)
{
    setWindowTitle(Text::MovieContactSheet());
    const VextalItem &first = *movies.first();
    m_previewMovie.setupEngineForFile({});
    // Size, duration and frame rate come from the item, as the engine gets an empty path. Values
    // of zero aren't passed on, nor is a size with one side at zero.
    if (const QSize size(int(first.mediaWidth()), int(first.mediaHeight())); !size.isEmpty())
        m_previewMovie.setFrameSize(size);
    if (const quint64 duration = first.mediaDuration())
        m_previewMovie.setDuration(double(duration));
    if (const double rate = first.mediaFPS(); rate > 0)
        m_previewMovie.setFPS(rate);

    auto *page = new QScrollArea;
    page->setWidget(m_preview);
    page->setWidgetResizable(true);
    page->setAlignment(Qt::AlignCenter);
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setAccessibleName(Text::SheetPreview());
    auto *across = new QHBoxLayout;
    across->setSpacing(betweenColumns);
    across->addWidget(settings(), 0, Qt::AlignTop);
    across->addWidget(page, 1);
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(Text::MakeContactSheet(), QDialogButtonBox::AcceptRole);
    addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QSRMovieContactSheet::generateContactSheet);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    QVBoxLayout *column = windowColumn(this);
    column->addLayout(dialogHeading(iconOfSize(first), VextalItem::displayNameFromArray(movies),
        movies.size() == 1 ? first.objectInfoString() : QString()));
    column->addLayout(across, 1);
    column->addWidget(buttons);

    constexpr int millisecondsBetweenPreviews = 1200, previewWidth = 716, scrollBarAndFrame = 24;
    page->setMinimumWidth(previewWidth + scrollBarAndFrame);
    m_untilNextPreview.setSingleShot(true);
    m_untilNextPreview.setInterval(millisecondsBetweenPreviews);
    // Draws the latest state once the pause is over, but only if something changed meanwhile.
    // showPreview() starts the timer again, so steady changes give one redraw per interval.
    m_untilNextPreview.callOnTimeout(this, [this] {
        if (m_previewNeedsRedraw)
            showPreview();
    });
    // Only settings that alter the picture are observed. A new file format or location would just
    // draw the same preview again.
    for (const AnyPref &pref : std::initializer_list<AnyPref>{columnsOfFrames, rowsOfFrames, titleOfSheets,
             showsMovieDetails, showsFrameTimes, hasFrameShadows, hasFrameBorders, sideOfText, sideOfTimes,
             movieSheetFooter, movieSheetColor, movieSheetTextColor})
        pref.observe(this, [this] { settingHasChanged(); });
    showPreview();
}

QWidget *QSRMovieContactSheet::settings()
{
    return settingsPane({{
        {Text::SheetFrames,
            {
                SettingRow::number(Text::SheetColumns, columnsOfFrames),
                SettingRow::number(Text::SheetRows, rowsOfFrames),
                SettingRow::checkBox(Text::SheetFrameTimes, showsFrameTimes),
                SettingRow::titled(Text::SheetTimesAt(), boundMenu(sideTitles(), sideOfTimes)),
                SettingRow::checkBox(Text::SheetFrameShadows, hasFrameShadows),
                SettingRow::checkBox(Text::SheetFrameBorders, hasFrameBorders),
                SettingRow::titled(Text::SheetBackground(), bound(new TavColorWell, movieSheetColor)),
            }},
        {Text::SheetTexts,
            {
                SettingRow::titled(Text::SheetHeading(),
                    boundMenu({Text::None(), Text::SheetFileName(), Text::Path()}, titleOfSheets)),
                SettingRow::checkBox(Text::SheetMovieDetails, showsMovieDetails),
                SettingRow::text(Text::SheetFooter(), movieSheetFooter),
                SettingRow::titled(Text::SheetTextsAt(), boundMenu(sideTitles(), sideOfText)),
                SettingRow::titled(Text::SheetTextColor(), bound(new TavColorWell, movieSheetTextColor)),
            }},
        {Text::SheetFile,
            {
                SettingRow::titled(Text::SheetFileFormat(), movieFormatMenu()),
                SettingRow::checkBox(Text::SheetBesideMovie, liesBesideMovie),
            }},
    }});
}

// Draws the first change at once and gathers those that follow. With changes at 0, 300 and 900 ms,
// the preview is drawn at 0 and, with the last values, at about 1200 ms.
void QSRMovieContactSheet::settingHasChanged()
{
    m_previewNeedsRedraw = true;
    if (!m_untilNextPreview.isActive())
        showPreview();
}

void QSRMovieContactSheet::showPreview()
{
    constexpr int mostRows = 4;
    constexpr double scale = 0.7;
    m_previewNeedsRedraw = false;
    m_untilNextPreview.start();
    MovieSheetLook look = chosenLook();
    // Changes only the copy: with 5 rows chosen, the preview draws 4 and the exported sheets still
    // get 5.
    look.rows = std::min(look.rows, mostRows);
    const ItemRef &first = m_movies.first();
    const QString path = first->POSIXPathIfOnline();
    const QImage sheet = contactSheetImage(
        m_previewMovie, path.isNull() ? first->name() : path, look, [](int) { return true; });
    // Scaling to device pixels keeps the picture sharp on dense screens. At a ratio of 2, a sheet
    // 1000 pixels wide becomes 1400 pixels wide and takes up 700 logical pixels.
    const double pixels = devicePixelRatioF();
    QPixmap shown = QPixmap::fromImage(sheet.scaled(
        (QSizeF(sheet.size()) * scale * pixels).toSize(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    shown.setDevicePixelRatio(pixels);
    m_preview->setPixmap(shown);
}

// Takes the suffix from m_sheets.format, so the format has to be set first. Only the last
// extension is dropped from the suggested name: "trip.day1.mov" gives "trip.day1".
QString QSRMovieContactSheet::askForFile()
{
    const QFileInfo movie(m_movies.first()->POSIXPathIfOnline());
    return askWhereToSave(this,
        {.title = Text::MovieContactSheet(),
            .folder = movie.path(),
            .name = movie.completeBaseName(),
            .suffix = extensionOf(m_sheets.format)});
}

void QSRMovieContactSheet::generateContactSheet()
{
    m_sheets.look = chosenLook();
    // An unknown stored name gives -1, which becomes 0 and so JPEG, just as the format menu shows
    // it. "PNG" gives 2.
    m_sheets.format = SheetFormat(std::max(qsizetype(0), formatNames.indexOf(formatOfSheets.get())));
    // No file or folder is set in this case. Otherwise one movie asks for a file name and several
    // ask for a folder.
    if (liesBesideMovie.get())
        return accept();
    if (m_movies.size() == 1) {
        m_sheets.file = askForFile();
        return m_sheets.file.isNull() ? reject() : accept();
    }
    m_sheets.folder = askForFolder(this, Text::ChooseFolderForSheets(), Text::Save());
    if (!m_sheets.folder.isNull())
        accept();
}

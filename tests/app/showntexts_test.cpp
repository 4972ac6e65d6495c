/*
 * Opens the program's windows, menus and dialogs one after another and reads their texts, looking
 * for raw keys, unfilled placeholders and controls without a spoken name. The fixture's read()
 * does the checking and also collects what it saw, so that each test can confirm at its end that
 * certain texts were really reached. Windows that load their content later are waited for first,
 * and dialogs that block are read and closed by a timer. The two tests without the fixture make
 * sure that the searches themselves find something.
 */
#include "app/mainmenu.h"
#include "app/settings/expertwindow.h"
#include "app/settings/ignorelisteditor.h"
#include "app/settings/preferenceswindow.h"
#include "app/shell/aboutwindow.h"
#include "app/shell/agreement.h"
#include "app/shell/logconsole.h"
#include "app/shell/whatsnew.h"
#include "browser/mainwindowcontroller.h"
#include "browser/navigation/displayfilterpopover.h"
#include "browser/views/listcolumns.h"
#include "browser/viewsettings/viewsettingspanes.h"
#include "catalog/changes/itemchange.h"
#include "catalog/changes/presetsengine.h"
#include "cataloging/schedules/autoupdateengine.h"
#include "cataloging/windows/autoupdatewindow.h"
#include "cataloging/windows/barcodescanner.h"
#include "cataloging/windows/batchwindow.h"
#include "cataloging/windows/catalogingwindows.h"
#include "cataloging/windows/checkdoubles.h"
#include "cataloging/windows/pleaseinsert.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/dialogs/customalert.h"
#include "controls/look/spokenlabel.h"
#include "core/feedback/alerts.h"
#include "core/preferences/pref.h"
#include "editing/panels/adjustdates.h"
#include "editing/panels/annotationlisteditor.h"
#include "editing/panels/exifeditor.h"
#include "editing/panels/presetseditor.h"
#include "editing/panels/quickedit.h"
#include "editing/panels/transfermetadata.h"
#include "export/windows/barcodewindow.h"
#include "export/windows/kmzpanel.h"
#include "export/windows/listexports.h"
#include "export/windows/moviesheetdialog.h"
#include "export/windows/photopanel.h"
#include "export/windows/photosheetdialog.h"
#include "export/windows/reportgenerator.h"
#include "export/windows/watermarkeditor.h"
#include "export/windows/webgallerycontroller.h"
#include "importers/windows/importwindow.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/vextaldelegate.h"
#include "inspector/finderinfocontroller.h"
#include "inspector/fixtures/inspectedlibrary.h"
#include "inspector/inspector.h"
#include "inspector/inspectorsettings.h"
#include "inspector/taginspector.h"
#include "mediatools/windows/audioconverter.h"
#include "mediatools/windows/engineselector.h"
#include "mediatools/windows/findsimilarphotos.h"
#include "mediatools/windows/imageanalyzer.h"
#include "mediatools/windows/imagecapture.h"
#include "mediatools/windows/movieconverter.h"
#include "mediatools/windows/renamer.h"
#include "mediatools/windows/slideshowdialog.h"
#include "mediatools/windows/tagsearcher.h"
#include "online/windows/articles/wikipediainspector.h"
#include "online/windows/clouds/backblazecataloger.h"
#include "online/windows/clouds/dropboxcataloger.h"
#include "online/windows/places/placeswindow.h"
#include "online/windows/positions/geotageditor.h"
#include "online/windows/positions/placefinder.h"
#include "organize/windows/quickwords.h"
#include "organize/windows/replacementswindow.h"
#include "organize/windows/wordwindow.h"
#include "search/findengine.h"
#include "search/found/founditems.h"
#include "search/windows/duplicateswindow.h"
#include "support/dialogs.h"

#include <QAccessible>
#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMetaProperty>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

// People must never see a key, a layout token or a placeholder. This covers painted texts too: a missing text
// fails the test as soon as the program asks for it.
namespace {

// Reads every string property by reflection, inherited ones included, so titles, tool tips and
// placeholders of any class are covered without naming them. The entries of drop-down lists and
// the titles of columns aren't properties and are fetched separately.
QStringList textsOf(const QObject *object)
{
    QStringList texts;
    for (int i = 0; i < object->metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = object->metaObject()->property(i);
        if (property.typeId() == QMetaType::QString)
            texts << property.read(object).toString();
    }
    if (const auto *box = qobject_cast<const QComboBox *>(object)) {
        for (int i = 0; i < box->count(); ++i)
            texts << box->itemText(i);
    }
    if (const auto *header = qobject_cast<const QHeaderView *>(object)) {
        for (int i = 0; i < header->count(); ++i)
            texts << header->model()->headerData(i, header->orientation()).toString();
    }
    return texts;
}

// Menus are filled when they open, so this opens each one.
QStringList textsBelow(QObject *object)
{
    // The signal is sent by hand, so the menu is filled without appearing on the screen. This has
    // to happen before the children are listed, because filling creates them.
    auto *menu = qobject_cast<QMenu *>(object);
    if (menu)
        Q_EMIT menu->aboutToShow();
    QStringList texts = textsOf(object);
    // Works on a copy with guarded pointers: opening a submenu can add or delete objects, and a
    // child that has been deleted meanwhile is skipped.
    const QList<QPointer<QObject>> children(object->children().begin(), object->children().end());
    for (const QPointer<QObject> &child : children)
        texts += child ? textsBelow(child) : QStringList();
    // Completes the pair of signals for a menu that was never really open. A visible one sends
    // this itself when it closes.
    if (menu && !menu->isVisible())
        Q_EMIT menu->aboutToHide();
    return texts;
}

// Returns the texts that still contain a mark, such as "STR#1100:12" anywhere, "##12" at the
// beginning, or "%i" and "%.1f" as unfilled placeholders. A percent sign with nothing after it, as
// in "100 %", is fine.
QStringList unfinished(const QStringList &texts)
{
    static const QRegularExpression mark(R"(STR#|^#XMP|^(##|!!|!#|\+#|\+\+|\*\*)\d|%(@|i|\.\df|[lq][iu]))");
    return texts.filter(mark);
}

// Tells what people can operate from what merely shows or arranges something. Labels and plain
// containers aren't controls and need no name.
bool isControl(const QWidget *widget)
{
    return widget->inherits("QAbstractButton") || widget->inherits("QLineEdit")
        || widget->inherits("QTextEdit") || widget->inherits("QPlainTextEdit")
        || widget->inherits("QComboBox") || widget->inherits("QAbstractSpinBox")
        || widget->inherits("QAbstractItemView") || widget->inherits("QSlider");
}

// Controls that a screen reader could only call "button" or "list".
QStringList namelessControls(const QWidget &window)
{
    // Returns an empty name if the widget has no accessible interface or, for a drop-down list, no
    // label.
    const auto nameOf = [](QWidget *widget) {
        const QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(widget);
        if (spoken && widget->inherits("QComboBox")) { // the name of a drop-down list is its chosen value
            const auto labels = spoken->relations(QAccessible::Label);
            spoken = labels.isEmpty() ? nullptr : labels.first().first;
        }
        return spoken ? spoken->text(QAccessible::Name) : QString();
    };
    QStringList nameless;
    for (QWidget *control : window.findChildren<QWidget *>()) {
        // Never null, as the search returns descendants of the window.
        QWidget *parent = control->parentWidget();
        // Leaves out the inner parts of a control, such as the text field in a number field, as
        // well as Qt's own file dialog and controls that belong to another window below this one.
        const bool isPart =
            isControl(parent) || parent->inherits("QFileDialog") || control->window() != window.window();
        // Asks whether the control would be visible if the window were. So windows can be checked
        // without showing them, while hidden pages are left out.
        if (!isControl(control) || isPart || !control->isVisibleTo(&window) || !nameOf(control).isEmpty())
            continue;
        // A composite field gives its name to the part with the focus.
        if (parent->focusProxy() != control || nameOf(parent).isEmpty())
            nameless << QString("%1 in %2 at %3, %4")
                            .arg(control->metaObject()->className(), parent->metaObject()->className())
                            .arg(control->x())
                            .arg(control->y());
    }
    return nameless;
}

// Returns the title of the button that the Return key presses at this moment, or an empty text if
// there is none. The answer can change with the focus, because a button in a dialog may become the
// default while it is focused.
QString buttonForReturn(const QDialog &dialog)
{
    const QList<QPushButton *> buttons = dialog.findChildren<QPushButton *>();
    const auto found = std::ranges::find_if(buttons, &QPushButton::isDefault);
    return found == buttons.end() ? QString() : (*found)->text();
}

// The Return key must still do the same after people went to a button and back to a field.
void tryReturnKey(const QDialog &dialog)
{
    // Finds the first field that can take the focus. A dialog that consists of buttons alone has
    // nowhere to return to and isn't tested.
    const QList<QWidget *> controls = dialog.findChildren<QWidget *>();
    const auto field = std::ranges::find_if(controls, [](const QWidget *control) {
        return isControl(control) && !control->inherits("QAbstractButton") && control->isEnabled();
    });
    if (field == controls.end())
        return;
    // Remembered before the focus moves for the first time, since the moves are what could change
    // it.
    const QString before = buttonForReturn(dialog);
    for (QPushButton *button : dialog.findChildren<QPushButton *>()) {
        // Goes to the button and back. A button that remains the default afterwards would make
        // Return in the field do something else than before.
        button->setFocus();
        (*field)->setFocus();
        EXPECT_EQ(buttonForReturn(dialog).toStdString(), before.toStdString())
            << qPrintable(dialog.windowTitle() + " after " + button->text());
    }
}

// Gives each test the main window with its menu bar on top of a small library, plus the means to
// read any other window. Tests call read() for windows they hold themselves and readOpenedBy() for
// those that the program opens.
class ShownTexts : public InspectedLibrary {
protected:
    ShownTexts()
    {
        // Both engines must exist before the main window is created, and are disposed of in
        // reverse order after it.
        initFoundItemsEngine();
        initFindEngine();
        window = std::make_unique<VXMainWindowController>();
        window->setMenuBar(new MainMenu(window.get()));
        window->showWindow();
        // The focus moves just in an active window, and the test of the Return key depends on it.
        EXPECT_TRUE(QTest::qWaitForWindowActive(window.get()));
    }

    ~ShownTexts() override
    {
        // Members are destroyed after this body, so without the reset the window would outlive the
        // engines.
        window.reset();
        disposeFindEngine();
        disposeFoundItemsEngine();
    }

    // Checks one window or menu and remembers its texts. Size and Return key are checked just for
    // what is visible, so a window that was created but not shown gets by with the checks of its
    // texts and names.
    void read(QWidget *widget)
    {
        // Painting makes the widget ask for the texts that it draws itself, which no property
        // contains.
        widget->grab();
        const QStringList texts = textsBelow(widget);
        // Joined and compared with an empty text, so that a failure prints the offending texts
        // instead of a count.
        EXPECT_EQ(unfinished(texts).join('\n').toStdString(), "");
        EXPECT_EQ(namelessControls(*widget).join('\n').toStdString(), "")
            << qPrintable(widget->windowTitle());
        const QSize room = widget->screen()->availableSize();
        // A window larger than the free part of the screen would have controls out of reach. The
        // main window is exempt.
        if (widget != window.get() && widget->isVisible()) {
            EXPECT_EQ(widget->size(), widget->size().boundedTo(room)) << qPrintable(widget->windowTitle());
        }
        if (const auto *dialog = qobject_cast<QDialog *>(widget); dialog && dialog->isVisible())
            tryReturnKey(*dialog);
        seen += texts;
    }

    // Waits until the window shows the text, then reads the whole window.
    void readWindowWith(const QString &text)
    {
        // The content arrives while events are processed, so the window is searched again and
        // again for up to a minute. If the text doesn't come, the window is read all the same, and
        // the failure names the text.
        EXPECT_TRUE(
            QTest::qWaitFor([&] { return textsBelow(window.get()).join('\n').contains(text); }, 60'000))
            << qPrintable(text);
        read(window.get());
    }

    // Reads and closes the dialog or menu that `open` brings up.
    void readOpenedBy(const std::function<void()> &open)
    {
        // A modal dialog doesn't let `open` return before it is closed, so the reading is done by
        // a timer that goes on running in the dialog's own event loop.
        bool wasRead = false;
        QTimer look;
        look.callOnTimeout([&] {
            // A menu can be open above a dialog, so it takes precedence.
            QWidget *popup = QApplication::activePopupWidget();
            if (QWidget *opened = popup ? popup : QApplication::activeModalWidget()) {
                read(opened);
                wasRead = true;
                // Ends the wait inside `open`. If another dialog follows, a later tick reads and
                // closes that one too.
                opened->close();
            }
        });
        look.start(5);
        open();
        // For dialogs that don't block, `open` has returned by now, and this wait lets the timer
        // do its work.
        EXPECT_TRUE(QTest::qWaitFor([&] { return wasRead; }, 60'000));
    }

    // The & of a shortcut key can stand in the middle of a word, so it is removed first. The text
    // to look for must therefore not contain one. Parts of texts count as well.
    bool hasSeen(const QString &text) const { return seen.join('\n').remove('&').contains(text); }

    // Makes alerts appear as dialogs, so that readOpenedBy() can find them like any other.
    const Installed<AlertsInWindows> alerts;
    std::unique_ptr<VXMainWindowController> window;
    // Grows with every read() of a test and is searched at its end.
    QStringList seen;
};
}

TEST(UnfinishedTexts, AreFoundWhereverTheyStand)
{
    // Puts a mark in each kind of place: a title, a label, a tool tip, a drop-down list, and a
    // submenu that doesn't exist until its menu is opened.
    QWidget window;
    window.setWindowTitle("##12");
    (new QLabel("STR#1100:12", &window))->setToolTip("%@ of 3");
    (new QComboBox(&window))->addItems({"100 %", "!#5"});
    auto *menu = new QMenu(&window);
    QObject::connect(menu, &QMenu::aboutToShow, [menu] { menu->addMenu("Fine")->addAction("%i items"); });
    // Other texts may turn up too, because an action repeats its text in further properties such
    // as its tool tip.
    EXPECT_THAT(unfinished(textsBelow(&window)),
        testing::IsSupersetOf({"##12", "STR#1100:12", "%@ of 3", "!#5", "%i items"}));
}

TEST(NamelessControls, AreFoundUnlessALabelOrTitleNamesThem)
{
    QWidget window;
    new QPushButton("Find", &window);
    (new QLabel("Name", &window))->setBuddy(new QLineEdit(&window));
    // The accessible name of a drop-down list isn't enough here, as namelessControls() asks for
    // its label. The call below provides one.
    auto *list = new QComboBox(&window);
    list->setAccessibleName("Kind");
    labelForScreenReaders(*list); // as the program's style does
    EXPECT_THAT(namelessControls(window), testing::IsEmpty());
    // A button without a title and a field without a label are now the two that must be found.
    new QPushButton(&window);
    new QLineEdit(&window);
    EXPECT_THAT(namelessControls(window), testing::SizeIs(2));
}

TEST_F(ShownTexts, OfTheMainWindowAndItsMenus)
{
    // Read before anything is selected, so the texts of the empty state are covered too.
    read(window.get());
    window->selectSourceItemFor(disk, true);
    // The texts waited for mark the steps: the number of items when the disk has been listed, the
    // description when the photo is shown, and the count when everything is selected. Each proves
    // that the window has caught up before it is read.
    for (const int style : {0, 1}) {
        window->selectViewStyle(style);
        readWindowWith("8 items");
        window->selectContentItemByName("photo.jpg");
        readWindowWith("In the harbour");
        window->selectAllContent();
        readWindowWith("8 selected");
    }
    // Asks the column headers for their context menus, as a right click would. They belong to the
    // view with style 1, where the loop has ended.
    readOpenedBy([&] {
        for (QHeaderView *header : window->theViewController()->actualView()->findChildren<QHeaderView *>())
            Q_EMIT header->customContextMenuRequested({});
    });
    readOpenedBy([&] {
        TavDisplayFilterViewController::showdisplayFilterSettings(window.get(), {}, [](const auto &) {});
    });
    // Finds nothing on purpose, to read what the window says about an empty result.
    window->mainWindowSearchForString("no such name", false, true, true, 0);
    readWindowWith("Nothing was found");
    window->ShowFindEditor();
    readWindowWith("All conditions");
    // A window that stayed empty would pass all checks of read(). These texts come from different
    // places and show that each was reached.
    for (const char *text : {"Invert Selection", "Contact website", "Selected catalogs", "Landscape"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfTheWindowsAboutTheProgram)
{
    // The temporary window lives until the end of the statement, so it is gone before the next one
    // is created.
    read(std::make_unique<QSRAboutController>().get());
    read(std::make_unique<VXWhatsNewWindowController>().get());
    read(std::make_unique<TavLogConsole>().get());
    // Once accepted, the agreement isn't shown again, and the wait for its window would fail.
    Pref<int>("LAShownV").reset();
    readOpenedBy(
        [&] { std::ignore = QSRLicenseAgreementController::showLicenseAgreementWindow(window.get()); });
    for (const char *text : {"LibRaw", "Find as you type", "Write all messages", "no warranty"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfEveryKindOfItem)
{
    // One item of each kind, since the fields in the inspector and the commands in the context
    // menu depend on it.
    ItemList items = {disk, library.addFolder("Shelf")};
    for (const char *name :
        {"photo.jpg", "song.mp3", "sound.wav", "clip.mov", "paper.pdf", "book.epub", "big"})
        items << at(name);
    VXInspector inspector;
    inspector.show();
    for (const ItemRef &item : std::as_const(items)) {
        inspector.newSelection({item});
        // Looks for a text that equals the name as a whole, so a longer one that merely contains
        // it doesn't end the wait too early.
        EXPECT_TRUE(QTest::qWaitFor([&] { return textsBelow(&inspector).contains(item->name()); }, 60'000));
        read(&inspector);
        // A new menu for each item, so that no command of the previous one is left in it.
        QMenu menu;
        VXVextalDelegate::sharedDelegate().prepareContextMenu(&menu, {item}, window.get());
        read(&menu);
    }
    for (const char *text : {"Top shelf", "Camera maker", "Beats per minute", "Frame rate", "Copy Name"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfSettings)
{
    VXPreferencesWindowContoller preferences;
    // Visits the panes so that they are filled. Their texts are read together afterwards, as those
    // of hidden panes are read too: "Name of label 15" belongs to the first one.
    for (const char *pane : {"Labels", "Cataloging", "Audio CDs", "Online Services"})
        control(preferences, pane).click();
    TavExpertPrefsController expert;
    IgnoreListEditor lists;
    CBatchCatalogController batch;
    // Stands before the window for automatic updates, so it exists when that is created and is
    // destroyed after it.
    const Installed<KVAutoUpdateCatalogEngine> updater;
    KVAutoUpdateController automatic;
    TavBarcodeScanner scanner;
    VXInspectorSettingsController inspected;
    VXDropboxCataloger dropbox;
    VXBackblazeB2Cataloger backblaze;
    for (QWidget *tool : std::initializer_list<QWidget *>{
             &preferences, &expert, &lists, &batch, &automatic, &scanner, &inspected, &dropbox, &backblaze})
        read(tool);
    readOpenedBy([&] {
        VXInspector inspector;
        inspector.show();
        inspector.newSelection({disk});
        // The button appears once the inspector has loaded the disk. If it never does, this leaves
        // just the lambda, and readOpenedBy() reports that nothing was opened.
        ASSERT_TRUE(
            QTest::qWaitFor([&] { return findControl(inspector, "Cataloging settings..."); }, 60'000));
        control(inspector, "Cataloging settings...").click();
    });
    for (const char *text :
        {"Name of label 15", "640 pixels", "Image sequences", "starting with its next update"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfTheViewSettings)
{
    using enum VXViewStyle;
    for (const VXViewStyle style : {Icons, List, Columns, Details, Gallery}) {
        // The caller owns the pane. It is read on its own, without the window that it normally
        // belongs to.
        const std::unique_ptr<QWidget> pane(viewSettingsPane(style));
        read(pane.get());
    }
    for (const char *text : {"Below each picture", "XMP Contact City", "More values", "Lines: 1"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfTheListsOfWords)
{
    // Takes a temporary window, which is destroyed when the statement ends, so these tools are
    // never open together. Being shown, they are also checked for their size.
    const auto readTool = [&](ToolWindow &&tool) {
        tool.showGUI();
        read(&tool);
    };
    readTool(QSRFindDuplicatesController());
    readTool(QSRKeywordsController());
    readTool(QSRPeopleController());
    readTool(TavQuickTagController());
    readTool(TavQuickPersonController());
    readTool(VXTextReplacementsController());
    readTool(TavPlacesController());
    readTool(QSRTagInspector());
    readTool(KVAutoKeywordsSelector());
    readTool(VXWikipediaInspector());
    for (const char *text : {"As keywords and tags", "Allow only people", "Importing Adds", "Nothing yet",
             "Code", "Select a photo", "80 tags", "Wikipedia", "State or province"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfTheInformationWindow)
{
    KVFinderInfoController information;
    information.showFinderInspectorForFile("/etc"); // "_" would get an invisible character
    // The details are loaded after the window has opened.
    EXPECT_TRUE(QTest::qWaitFor([&] { return textsBelow(&information).contains("/etc"); }, 60'000));
    read(&information);
    EXPECT_TRUE(hasSeen("Modified"));
}

TEST_F(ShownTexts, OfMetadataEditing)
{
    const ItemList items = {at("photo.jpg"), at("clip.mov")};
    ItemChange dated;
    // Gives the photo a capture date, in the catalog alone, so that there is a date to adjust.
    dated.captureDate = QDateTime({2020, 1, 1}, {12, 0}, Qt::UTC);
    ASSERT_EQ(changeItem(*items.first(), dated, ChangeWhere::CatalogOnly), 0);
    // Without a preset the editor would have nothing to show but an empty list.
    ASSERT_EQ(VXXMPPresetsEngine::singleton().addPreset(emptyPreset(), "Studio"), 0);
    VXXMPPresetsEditorGUI presets;
    VXAnnoationsListEditor annotations;
    for (ToolWindow *tool : std::initializer_list<ToolWindow *>{&presets, &annotations}) {
        tool->showGUI();
        read(tool);
    }
    readOpenedBy([&] { TavEXIFEditor::editEXIFDataForItems(items); });
    readOpenedBy([&] { VXEXIFAdjustDates::showEXIFAdjustDateWindowForFiles(items); });
    readOpenedBy([&] { TavTransferMetadataController::showTransferMetadataGuiForItems(items); });
    // This one appears inside the main window and doesn't block, so that window is read instead of
    // a dialog. The two items account for "all 2 selected items" below.
    TavQuickEditController::singleton().showItem(items.first(), {}, window.get(), items);
    read(window.get());
    for (const char *text : {"Job ID", "Only the fields you change", "Earlier by", "Choose a field",
             "all 2 selected items", "files keep its values"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfPhotoExport)
{
    TavWatermarkPresetsGUI watermarks;
    watermarks.showGUI();
    read(&watermarks);
    exportPhotos({at("photo.jpg")});
    read(&VXExportPhotoPanel::singleton());
    // The panel is shared and outlives the test, so it has to be closed here.
    VXExportPhotoPanel::singleton().close();
    read(&TavImageCapture::folderImporterSingleton());
    for (const char *text : {"Opacity", "Display P3", "1600 pixels", "[xmp-headline]"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfExports)
{
    readOpenedBy([&] { expMultiCats({disk}, window.get()); });
    VXBarcoderGUI barcodes;
    barcodes.showGUIForCatalog(*disk);
    read(&barcodes);
    read(std::make_unique<TavReportGenerator>().get());
    // exec() blocks until readOpenedBy() closes the dialog, so the temporary lives long enough to
    // be read.
    readOpenedBy([&] { QSRMovieContactSheet({at("clip.mov")}, window.get()).exec(); });
    readOpenedBy([&] { KVPhotoContactSheet({at("photo.jpg")}, "Disk", window.get()).exec(); });
    TavRenamer renamer;
    // Two items, so that the title has to use its plural: "Rename 2 items".
    renamer.tavRenameShowSettingsWindow({at("photo.jpg"), at("clip.mov")});
    read(&renamer);
    read(std::make_unique<VXFindSimilarPhotos>().get());
    read(std::make_unique<QSRAITagSearcher>().get());
    for (const char *text : {"Camera data (EXIF)", "All levels", "Label on the sheet", "Copy",
             "Time in each frame", "Title and page number", "Rename 2 items"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfThePositionsOfPhotos)
{
    const ItemRef photo = at("photo.jpg");
    // A photo and a movie together, so that the window has more than one item to place.
    readOpenedBy([&] { QSRGeoTagEditor({photo, at("clip.mov")}).exec(); });
    readOpenedBy([&] { showPlaceFinderForItem(photo); });
    readOpenedBy([&] { PMRSavePanel(window.get()).exec(); });
    for (const char *text : {"View direction", "Catalog 'Disk'", "320 pixels"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

TEST_F(ShownTexts, OfDialogsAndAlerts)
{
    VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    readOpenedBy([&] { chooseDisksToCatalog(window.get()); });
    readOpenedBy([&] { chooseFoldersToCatalog(window.get()); });
    readOpenedBy([&] { runImportGUI(window.get()); });
    readOpenedBy([&] { VXPleaseInsert(disk->catalogID()).pleaseInsert(); });
    // The question about an already cataloged disk has several wordings. These calls vary its
    // details to bring up each of them.
    for (const bool isExact : {false, true})
        readOpenedBy([&] { VXCheckDoublesController({disk->catalogID(), "/", isExact, true}).ask(); });
    readOpenedBy([&] { VXCheckDoublesController({disk->catalogID(), "/", {}, true, false}).ask(); });
    // A catalog, one file and two files are asked about in different words; the last gives "Remove
    // 2 items from the catalog?". Closing the dialog has to count as a refusal, since the disk is
    // needed again further down.
    for (const ItemList &items : {ItemList{disk}, {at("big")}, {at("big"), at("small")}})
        readOpenedBy([&] { hub.deleteItems(items, false); });
    readOpenedBy([&] { hub.runCommand("renameItem", {at("photo.jpg")}, window.get()); });
    readOpenedBy([&] { VXWebGalleryController({disk}, window.get()).exec(); });
    readOpenedBy([&] { SlideShowDialog({at("photo.jpg")}, window.get()).exec(); });
    readOpenedBy([&] { TavImageAnalyzer::startAnalysingItemList({disk}, window.get()); });
    readOpenedBy([&] { TavVideoAnalyzer::startAnalysingAVideo({at("photo.jpg")}, window.get()); });
    readOpenedBy([&] { TavMovieConverter::convertMovieFiles({at("clip.mov")}, window.get()); });
    readOpenedBy([&] { TavAudioConverter::convertSongFiles({at("song.mp3")}, window.get()); });
    // The system's error code has to become a sentence: ENOSPC gives the one about free space that
    // is expected below.
    readOpenedBy([] { ioErrorNameRef(Text::ToRenameItem, ENOSPC, "name"); });
    for (const char *text : {"Insert volume", "Already cataloged", "Supercat",
             "Remove 2 items from the catalog?", "There is not enough free space on the disk.",
             "Creme Rounded Cards", "Slide in from the left", "10 Mbit/s", "44.1 kHz"})
        EXPECT_TRUE(hasSeen(text)) << text;
}

#include "mediatools/windows/ingestoptions.h"

#include "catalog/changes/presetsengine.h"
#include "catalog/items/nametemplate.h"
#include "controls/commands/commands.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/fields/fields.texts.h"
#include "controls/fields/namevariablemenu.h"
#include "controls/fields/numbervalidators.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/text/common.texts.h"
#include "mediatools/windows/ingest.texts.h"
#include "mediatools/windows/ingestcontrols.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QStandardPaths>

using namespace IngestChoice;

static QString usualDestination()
{
    const QString desktop = QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    return feLeadsToFolder(desktop) ? desktop : QDir::homePath();
}

// Shows each scheme with today's date. The indexes in the menu are the stored values.
static QComboBox *menuOfDatedFolders()
{
    auto *menu = new QComboBox;
    menu->addItem(Text::None());
    menu->insertSeparator(menu->count());
    for (int scheme = DatedFolders::YearMonthDay; scheme <= DatedFolders::Year; ++scheme)
        menu->addItem(DatedFolders::pathFor(scheme, QDate::currentDate()));
    return menu;
}

IngestOptions::IngestOptions(
    IngestSettings &settings, std::function<void(const QString &)> destinationChanged)
    : m_settings(settings)
    , m_destinationChanged(std::move(destinationChanged))
    , m_destination(new ElidedLabel)
    , m_recent(new VXPopupButton("MenuFolder", Text::RecentDestinations()))
    , m_subFolders(menuOfDatedFolders())
    , m_presets(new QComboBox)
    , m_renames(checkBoxFor(settings, Renames, Text::RenameCopies))
    , m_template(new QLineEdit)
    , m_variables(new VXPopupButton("gear", Text::InsertVariable()))
    , m_startNumber(new QLineEdit)
    , m_example(new ElidedLabel)
{
    m_destination->setAccessibleName(Text::CopyFilesTo());
    connect(m_recent->menu(), &QMenu::aboutToShow, this, &IngestOptions::addDestinationMenu);
    const QString destination = m_settings.get(Destination);
    setDestination(destination.isEmpty() ? usualDestination() : destination); // its disk may be missing now

    safeSelectItemAtIndex(m_subFolders, m_settings.get(SubFolders));
    connect(m_subFolders, &QComboBox::activated, this,
        [this](int scheme) { m_settings.set(SubFolders, scheme); });

    constexpr int presetLetters = 12, templateLetters = 20;
    m_presets->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_presets->setMinimumContentsLength(presetLetters);
    m_presets->setAccessibleName(Text::PresetForCopies());
    showPresets();
    Notifications::center().observe(Notify::PresetsChanged, this, [this] { showPresets(); });
    // The server with the presets may have been hanging.
    Notifications::center().observe(Notify::MountsChanged, this, [this] { showPresets(); });
    connect(m_presets, &QComboBox::activated, this,
        [this](int place) { m_settings.set(XmpPreset, place > 0 ? m_presets->currentText() : QString()); });

    setupVariableMenu(*m_variables, NameVariable::Photo, *m_template);
    m_template->setAccessibleName(Text::RenameCopies());
    for (QWidget *wide : std::initializer_list<QWidget *>{m_template, m_example})
        wide->setMinimumWidth(templateLetters * wide->fontMetrics().horizontalAdvance('0'));
    m_example->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_startNumber->setValidator(new VXNumberFormatter(m_startNumber));
    keepText(m_template, IngestChoice::Template);
    keepText(m_startNumber, StartNumber);
    connect(m_renames, &QCheckBox::toggled, this, &IngestOptions::enableNames);
    enableNames();
    updateExampleName();
}

void IngestOptions::keepText(QLineEdit *field, const IngestSetting<QString> &setting)
{
    field->setText(m_settings.get(setting));
    connect(field, &QLineEdit::textChanged, this, [this, setting](const QString &text) {
        m_settings.set(setting, text);
        updateExampleName();
    });
}

std::vector<SettingGroup> IngestOptions::controls()
{
    QPushButton *choose = plainButton(Text::Choose.withEllipsis(), [this] { chooseDestination(); });
    QPushButton *edit = plainButton(Text::EditPresetsForCopies(), [] { Commands::run("showXMPPResets"); });
    return {
        {Text::CopyFilesTo,
            {
                {sideBySide({m_destination, m_recent, choose})},
                SettingRow::titled(Text::DatedFolder(), m_subFolders),
            }},
        {Text::ChangesToCopies,
            {
                SettingRow::titled(Text::PresetForCopies(), sideBySide({m_presets, edit})),
                {checkBoxFor(m_settings, AddsImageId, Text::AddImageIds)},
                {m_renames, sideBySide({m_template, m_variables})},
                SettingRow::titled(Text::FirstNumber(), m_startNumber),
                SettingRow::titled(Text::ExampleName(), m_example),
            }},
    };
}

void IngestOptions::addDestinationMenu()
{
    QMenu *menu = m_recent->menu();
    menu->clear();
    QStringList folders = m_settings.get(RecentFolders);
    std::ranges::reverse(folders); // shows the newest folder last
    for (const QString &folder : folders) {
        if (!feMayLeadToFolder(folder))
            continue;
        menu->addAction(QString(folder).replace('&', "&&"), this, [this, folder] {
            setDestination(folder);
            m_settings.set(Destination, folder);
        });
    }
    menu->addSeparator();
    menu->addAction(Text::ForgetRecentDestinations(), this, [this] { m_settings.set(RecentFolders, {}); });
}

void IngestOptions::setDestination(const QString &folder)
{
    m_destination->setText(folder);
    m_destinationChanged(folder);
}

void IngestOptions::chooseDestination()
{
    const QString folder = askForFolder(
        m_destination->window(), Text::DestinationPrompt(), Text::Choose(), m_destination->text());
    if (folder.isNull())
        return;
    setDestination(folder);
    m_settings.set(Destination, folder);
    m_settings.addRecentFolder(folder);
}

void IngestOptions::showPresets()
{
    m_presets->clear();
    m_presets->addItem(Text::None());
    const QStringList presets = VXXMPPresetsEngine::singleton().presets();
    if (!presets.isEmpty())
        m_presets->insertSeparator(1);
    m_presets->addItems(presets);
    const qsizetype chosen = presets.indexOf(m_settings.get(XmpPreset));
    constexpr int firstPreset = 2;
    m_presets->setCurrentIndex(chosen < 0 ? 0 : firstPreset + int(chosen));
}

void IngestOptions::enableNames()
{
    for (QWidget *control : std::initializer_list<QWidget *>{m_template, m_variables, m_startNumber})
        control->setEnabled(m_renames->isChecked());
}

void IngestOptions::setExample(const IngestFile *file, const QString &device)
{
    m_exampleFile.reset();
    if (file)
        m_exampleFile.emplace(
            CameraFile{file->name, {}, file->created, file->captured, file->maker, file->model, device});
    updateExampleName();
}

void IngestOptions::updateExampleName()
{
    if (m_template->text().isEmpty())
        m_example->setText(Text::OriginalNamesAreUsed());
    else if (m_exampleFile)
        m_example->setText(
            NameTemplate(m_template->text()).newItemName(*m_exampleFile, 0, m_startNumber->text()));
}

std::function<bool(const IngestFile &)> IngestOptions::filesAtDestination(const QString &folder) const
{
    const QString source = feRealPath(folder) + '/', destination = feRealPath(m_destination->text()) + '/';
    const bool isSubfolder = destination.startsWith(source) && destination != source;
    return [=, scheme = m_subFolders->currentIndex()](const IngestFile &file) {
        const QString path = source + fileNameText(file.path);
        if (isSubfolder) // in which people may have sorted the copies since
            return path.startsWith(destination);
        const QString dated = destination + DatedFolders::pathFor(scheme, file.bestDate().date());
        return QFileInfo(path).path() == QDir::cleanPath(dated);
    };
}

std::optional<IngestOrder> IngestOptions::order() const
{
    IngestOrder order;
    order.destination = m_destination->text();
    order.subFolders = m_subFolders->currentIndex();
    if (m_presets->currentIndex() > 0) {
        const auto preset = VXXMPPresetsEngine::singleton().presetForFiles(m_presets->currentText());
        if (!preset)
            return {};
        order.xmpPreset = *preset;
    }
    order.addsImageIds = m_settings.get(AddsImageId);
    if (m_renames->isChecked())
        order.nameTemplate = m_template->text();
    order.startNumber = m_startNumber->text();
    return order;
}

void IngestOptions::setStartNumber(const QString &number)
{
    m_startNumber->setText(number);
}

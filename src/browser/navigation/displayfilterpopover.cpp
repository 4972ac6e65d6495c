#include "browser/navigation/displayfilterpopover.h"

#include "browser/navigation/navigation.texts.h"
#include "catalog/records/fields.texts.h"
#include "controls/displays/displays.texts.h"
#include "controls/widgets/colorbutton.h"
#include "core/text/common.texts.h"
#include "inspector/sections/sections.texts.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QGuiApplication>
#include <QLabel>
#include <QRadioButton>
#include <QScreen>

namespace {
using Settings = DisplayFilterSettings;

constexpr struct {
    Settings::Kind kind;
    TextID title;
} kindRows[] = {{Settings::Photos, Text::Photos}, {Settings::Movies, Text::Videos},
    {Settings::Songs, Text::Songs}, {Settings::Folders, Text::Folders}, {Settings::Others, Text::OtherFiles}};

// In the order of the attributes. The choices are in the order of their values.
const struct {
    TextID title;
    std::vector<TextID> choices;
} attributeRows[Settings::Attributes] = {
    {Text::Thumbnail, {Text::Any, Text::With, Text::Without}},
    {Text::Keywords, {Text::Any, Text::With, Text::Without}},
    {Text::People, {Text::Any, Text::With, Text::Without}},
    {Text::GPSPosition, {Text::Any, Text::With, Text::Without}},
    {Text::Format, {Text::Any, Text::Landscape, Text::Portrait, Text::Square}},
    {Text::Medium, {Text::Any, Text::Online, Text::Offline}},
    {Text::Width, {Text::Any, Text::SmallWidth, Text::LargeWidth}},
};

KVColorButton *textButton(const QString &title, const QString &name)
{
    auto *button = new KVColorButton({}, name);
    button->setText(title);
    return button;
}
}

TavDisplayFilterViewController *TavDisplayFilterViewController::showdisplayFilterSettings(
    QWidget *control, const Settings &settings, Changed changed)
{
    constexpr int gap = 4;
    auto *popover = new TavDisplayFilterViewController(control, settings, std::move(changed));
    popover->adjustSize();
    const QRect screen = control->screen()->availableGeometry();
    const QPoint corner = control->mapToGlobal(QPoint());
    const int above = corner.y() - gap - popover->height();
    popover->move(qMax(screen.left(), qMin(corner.x(), screen.right() - popover->width())),
        above >= screen.top() ? above : corner.y() + control->height() + gap);
    popover->show();
    return popover;
}

TavDisplayFilterViewController::TavDisplayFilterViewController(
    QWidget *control, const Settings &settings, Changed changed)
    : QFrame(control, Qt::Popup)
    , m_settings(settings)
    , m_changed(std::move(changed))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_NoMouseReplay); // otherwise a click on the control would open it again
    setFrameShape(StyledPanel);
    setObjectName("displayFilterPopover");
    setAccessibleName(Text::KindsAndMore());

    auto *columns = new QHBoxLayout(this);
    columns->setContentsMargins(14, 14, 14, 14);
    columns->setSpacing(28);
    columns->addLayout(makeKinds());
    columns->addLayout(makeAttributes());
    setupSettingsToGUI();
}

QLayout *TavDisplayFilterViewController::makeKinds()
{
    auto *grid = new QGridLayout;
    grid->setSpacing(6);
    int row = 0;
    for (const auto &entry : kindRows) {
        const Settings::Kind kind = entry.kind;
        auto *box = new QCheckBox(entry.title(), this);
        connect(box, &QCheckBox::clicked, this, [this, kind](bool isOn) {
            if (isOn && QGuiApplication::keyboardModifiers() & Qt::AltModifier)
                return showOnly(kind);
            m_settings.shows[kind] = isOn;
            settingsHaveChanged();
        });
        KVColorButton *only = textButton(Text::Only(), Text::ShowOnly(box->text()));
        connect(only, &QToolButton::clicked, this, [this, kind] { showOnly(kind); });
        grid->addWidget(box, row, 0);
        grid->addWidget(only, row++, 1);
        m_kinds[kind] = box;
    }
    KVColorButton *showAll = textButton(Text::ShowAll(), Text::ShowAll());
    connect(showAll, &QToolButton::clicked, this, [this] {
        m_settings.setToDefault();
        settingsHaveChanged();
    });
    grid->setRowStretch(row++, 1);
    grid->addWidget(showAll, row, 0, 1, 2, Qt::AlignLeft);
    return grid;
}

QLayout *TavDisplayFilterViewController::makeAttributes()
{
    auto *grid = new QGridLayout;
    grid->setSpacing(10);
    for (int row = 0; row < Settings::Attributes; ++row) {
        const QString title = attributeRows[row].title();
        grid->addWidget(new QLabel(attributeRows[row].title.withColon(), this), row, 0, Qt::AlignRight);
        auto *group = new QButtonGroup(this);
        int value = 0;
        for (const TextID choice : attributeRows[row].choices) {
            auto *button = new QRadioButton(choice(), this);
            button->setAccessibleName(title + ": " + button->text());
            group->addButton(button, value++);
            grid->addWidget(button, row, value);
        }
        connect(group, &QButtonGroup::idClicked, this, [this, row](int wanted) {
            m_settings.wants[size_t(row)] = quint32(wanted);
            settingsHaveChanged();
        });
        m_attributes[size_t(row)] = group;
    }
    return grid;
}

void TavDisplayFilterViewController::showOnly(Settings::Kind kind)
{
    m_settings.shows.fill(false);
    m_settings.shows[kind] = true;
    settingsHaveChanged();
}

void TavDisplayFilterViewController::settingsHaveChanged()
{
    setupSettingsToGUI();
    m_changed(m_settings);
}

void TavDisplayFilterViewController::setupSettingsToGUI()
{
    for (size_t kind = 0; kind < m_kinds.size(); ++kind)
        m_kinds[kind]->setChecked(m_settings.shows[kind]);
    for (size_t attribute = 0; attribute < m_attributes.size(); ++attribute) {
        if (QAbstractButton *button = m_attributes[attribute]->button(int(m_settings.wants[attribute])))
            button->setChecked(true);
    }
}

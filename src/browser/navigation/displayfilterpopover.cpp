#include "browser/navigation/displayfilterpopover.h"

#include "controls/widgets/colorbutton.h"
#include "core/base/format.h"
#include "core/text/texts.h"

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
    quint32 title;
} kindRows[] = {{Settings::Photos, 814}, {Settings::Movies, 813}, {Settings::Songs, 815},
    {Settings::Folders, 59}, {Settings::Others, 816}};

constexpr quint32 any = 517, with = 4420, without = 4421;
// In the order of the attributes, the choices in that of their values.
const struct {
    quint32 title;
    std::vector<quint32> choices;
} attributeRows[Settings::Attributes] = {
    {4422, {any, with, without}},
    {215, {any, with, without}},
    {856, {any, with, without}},
    {309, {any, with, without}},
    {67, {any, 4423, 4424, 4425}},
    {81, {any, 4426, 4427}},
    {661, {any, 4428, 4429}},
};

QString text(quint32 index)
{
    return StringFromTable(1100, index);
}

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
    setAttribute(Qt::WA_NoMouseReplay); // a click on the control would open it again
    setFrameShape(StyledPanel);
    setObjectName("displayFilterPopover");
    setAccessibleName(text(2166));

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
        auto *box = new QCheckBox(text(entry.title), this);
        connect(box, &QCheckBox::clicked, this, [this, kind](bool isOn) {
            if (isOn && QGuiApplication::keyboardModifiers() & Qt::AltModifier)
                return showOnly(kind);
            m_settings.shows[kind] = isOn;
            settingsHaveChanged();
        });
        KVColorButton *only = textButton(text(4430), formatText(text(4431), {box->text()}));
        connect(only, &QToolButton::clicked, this, [this, kind] { showOnly(kind); });
        grid->addWidget(box, row, 0);
        grid->addWidget(only, row++, 1);
        m_kinds[kind] = box;
    }
    KVColorButton *showAll = textButton(text(4432), text(4432));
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
        const QString title = text(attributeRows[row].title);
        grid->addWidget(new QLabel(StringFromTableWithColon(1100, attributeRows[row].title), this), row, 0,
            Qt::AlignRight);
        auto *group = new QButtonGroup(this);
        int value = 0;
        for (const quint32 choice : attributeRows[row].choices) {
            auto *button = new QRadioButton(text(choice), this);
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

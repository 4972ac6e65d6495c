/*
 * Fills a tree with a checkbox for each section of the inspector, with the XMP fields below their
 * section, and keeps the ticks in preferences. The constructor builds the tree from the stored
 * values first and starts to listen for changes last. From then on, a changed tick is stored at
 * once and announced with a notification.
 */
#include "inspector/inspectorsettings.h"

#include "catalog/records/fields.texts.h"
#include "controls/look/colorview.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/common.texts.h"
#include "inspector/inspector.texts.h"
#include "inspector/sections/inspectorrows.h"
#include "inspector/sections/sections.texts.h"

#include <QBoxLayout>
#include <QTreeWidget>

// The order here is the order in the tree. The entry for SectionID::Xmp must stay, because the
// constructor takes m_xmp from it and then adds the fields below that item.
static const struct {
    const QString &id;
    TextID title;
} sections[] = {
    {SectionID::Preview, Text::Preview},
    {SectionID::File, Text::General},
    {SectionID::Content, Text::TextContent},
    {SectionID::Exif, Text::EXIF},
    {SectionID::Xmp, Text::XMP},
    {SectionID::Annotations, Text::Annotations},
    {SectionID::Audio, Text::Audio},
    {SectionID::Photo, Text::Photo},
    {SectionID::Video, Text::Video},
    {SectionID::Pages, Text::Document},
    {SectionID::CatalogExcerpt, Text::Catalog},
    {SectionID::AutomaticTags, Text::AutomaticTags},
};

static constexpr int idRole = Qt::UserRole;

VXInspectorSettingsController::VXInspectorSettingsController()
    : ToolWindow(keys)
    , m_choices(new QTreeWidget)
{
    setWindowTitle(Text::InspectorSettings());
    m_choices->setHeaderHidden(true);
    m_choices->setFrameShape(QFrame::NoFrame);
    m_choices->setAccessibleName(Text::InspectorSettings());
    m_choices->setUniformRowHeights(true);
    for (const auto &[id, title] : sections) {
        QTreeWidgetItem *section = addChoice(m_choices, title(), id);
        if (id == SectionID::Xmp)
            m_xmp = section;
    }
    addChoice(m_xmp, Text::Rating(), "XMPRatingID");
    for (const InspectorField &field : xmpFields())
        addChoice(m_xmp, titleOfField(field), field.visibilityID);
    for (const InspectorField &field : contactFields())
        addChoice(m_xmp, Text::FieldOfContact(titleOfField(field)), field.visibilityID);
    m_choices->setCurrentItem(m_choices->topLevelItem(0));
    // Connected only now, because addChoice() sets check states, and that emits itemChanged too.
    connect(m_choices, &QTreeWidget::itemChanged, this, [](const QTreeWidgetItem *choice) {
        const Pref<bool> isVisible = visibilityPreference(choice->data(0, idRole).toString());
        const bool isChecked = choice->checkState(0) == Qt::Checked;
        // The signal reports any change to an item's data, so only a tick that differs from the
        // stored value is saved and announced.
        if (isVisible.get() == isChecked)
            return;
        isVisible.set(isChecked);
        Notifications::center().post(Notify::InspectorSettingsChanged);
    });

    QWidget *note = smallPrint(Text::InspectorSettingsNote());
    note->setContentsMargins(12, 10, 12, 10);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(note);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_choices, 1);
    resize(44 * fontMetrics().horizontalAdvance('0'), 34 * fontMetrics().height());
}

// Parent is the tree for a section and m_xmp for a field. The new item attaches itself to its
// parent, which then owns it.
template <typename Parent>
QTreeWidgetItem *VXInspectorSettingsController::addChoice(
    Parent *parent, const QString &title, const QString &id)
{
    auto *choice = new QTreeWidgetItem(parent, {title});
    // The handler of itemChanged finds the preference by this id.
    choice->setData(0, idRole, id);
    choice->setSizeHint(0, {0, fontMetrics().height() + 6});
    choice->setCheckState(0, sectionVisible(id) ? Qt::Checked : Qt::Unchecked);
    return choice;
}

void VXInspectorSettingsController::showEvent(QShowEvent *)
{
    // Unfolds the fields again whenever the window appears, even if people had folded them.
    m_xmp->setExpanded(true);
}

#include "browser/viewsettings/viewsettings.h"

#include "browser/viewsettings/viewsettings.texts.h"
#include "browser/viewsettings/viewsettingspanes.h"
#include "controls/dialogs/dialogparts.h"

#include <QPointer>
#include <QVBoxLayout>

static QPointer<VXViewSettings> panel;

VXViewSettings::VXViewSettings(QWidget *window)
    : ToolWindow({"viewSettingsWinPos"}, window)
    , m_column(windowColumn(this))
{
    setWindowTitle(Text::ViewSettings());
    m_column->setSizeConstraint(QLayout::SetFixedSize);
}

bool VXViewSettings::isShown()
{
    return panel && panel->isVisible();
}

void VXViewSettings::showHideViewSettingsForStyle(VXViewStyle style, QWidget *window)
{
    if (isShown())
        panel->close();
    else
        viewShowViewSettings(style, window);
}

void VXViewSettings::viewShowViewSettings(VXViewStyle style, QWidget *window)
{
    const bool isNew = !panel;
    if (isNew)
        panel = new VXViewSettings(window);
    else if (panel->parentWidget() != window)
        panel->setParent(window, panel->windowFlags());
    panel->selectViewSettingsPane(style);
    if (isNew) // people want to see what the settings do, so it should only cover the inspector
        panel->move(window->geometry().topRight() + QPoint(-panel->sizeHint().width() - 16, 100));
    panel->showGUI(); // at its last position, if it was opened before
}

void VXViewSettings::showViewSettingsForStyle(VXViewStyle style, const QWidget *window)
{
    if (isShown() && panel->parentWidget() == window)
        panel->selectViewSettingsPane(style);
}

// The pane is created each time, because people may have renamed the extra fields.
void VXViewSettings::selectViewSettingsPane(VXViewStyle style)
{
    delete m_pane;
    m_pane = viewSettingsPane(style);
    m_column->addWidget(m_pane);
    m_pane->show();
}

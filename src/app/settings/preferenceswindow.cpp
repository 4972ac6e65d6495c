/*
 * Shows the preferences window, whose buttons and pages both come from the table paneEntries. An
 * index into that table is also the index into m_buttons and m_pages. Checking a button, by mouse,
 * by keyboard or from code, is the one way to change panes: its toggled signal calls
 * selectPreferences(), which makes the page if needed and shows it. Pages then stay until the
 * window goes, so fields keep their state. Preferences are written to disk when the window hides.
 */
#include "app/settings/preferenceswindow.h"

#include "app/settings/panes.h"
#include "app/settings/settings.texts.h"
#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/colorview.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingswindow.h"
#include "core/preferences/preferences.h"

#include <QBoxLayout>
#include <QPainter>
#include <QPointer>
#include <QPushButton>

namespace {
struct PaneEntry {
    TextID title;
    const char *icon;
    HelpTopic helpTopic;
    // Called when the pane is first shown, not when the window opens.
    PreferencesPane (*make)();
};

// The order here is the order of the buttons, and the first entry is the pane that a new window
// shows.
constexpr PaneEntry paneEntries[] = {
    {Text::GeneralPane, "PaneGeneral", HelpTopic::GeneralPreferences, generalPane},
    {Text::LabelsPane, "PaneLabels", HelpTopic::Labels, labelsPane},
    {Text::CatalogingPane, "PaneCataloging", HelpTopic::CatalogingSettings, catalogingPane},
    {Text::AudioCDsPane, "PaneAudioCDs", HelpTopic::AudioCDs, audioCDsPane},
    {Text::OnlinePane, "PaneOnline", HelpTopic::OnlineServices, onlinePane},
};

// A button with an icon above its title. The arrow keys move from one to the next.
class PaneButton : public QAbstractButton {
public:
    explicit PaneButton(const PaneEntry &entry)
    {
        setText(entry.title());
        setIcon(tintedIcon(entry.icon));
        setCheckable(true);
        // Buttons with the same parent now act as one group: checking one unchecks the other, and
        // a click can't uncheck the current one.
        setAutoExclusive(true);
        // A click doesn't take the focus. Only the keyboard brings it here.
        setFocusPolicy(Qt::TabFocus);
        // Repaints the button when the mouse enters or leaves, which the test of underMouse() in
        // paintEvent() relies on.
        setAttribute(Qt::WA_Hover);
    }

    QSize sizeHint() const override
    {
        const QFontMetrics font = fontMetrics();
        // With a font 16 pixels high, a button is at least 6 * 16 = 96 wide, and 24 + 16 + 2 * 6 =
        // 52 high. Longer titles get 12 pixels of air on each side.
        return {qMax(font.horizontalAdvance(text()) + 4 * air, 6 * font.height()),
            iconSide + font.height() + 2 * air};
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KVAppearance &colors = KVAppearance::singleton();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        // The outline appears only once people have used the keyboard to move around in this
        // window.
        const bool showsFocus = hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange);
        painter.setPen(showsFocus ? QPen(colors.controlSelectedBackgroundColor()) : Qt::NoPen);
        // The chosen pane comes first, so hovering doesn't change its color. If neither case
        // applies, the painter has no brush and the ground stays clear.
        if (isChecked() || isDown())
            painter.setBrush(colors.controlTrackingBackgroundColor());
        else if (underMouse())
            painter.setBrush(colors.mouseOverBackgroundColor());
        // Half a pixel inwards puts the outline, one pixel wide, on whole pixels and inside the
        // widget.
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), air, air);
        icon().paint(&painter, (width() - iconSide) / 2, air, iconSide, iconSide);
        painter.setPen(colors.textColor());
        painter.drawText(rect().adjusted(0, air + iconSide, 0, 0), Qt::AlignHCenter, text());
    }

private:
    static constexpr int iconSide = 24, air = 6;
};

QWidget *makePage(const PaneEntry &entry)
{
    const PreferencesPane pane = entry.make();
    auto *page = new QWidget;
    page->setFocusProxy(pane.contents);
    QVBoxLayout *column = windowColumn(page);
    // In a vertical column a strut sets the least width, here 84 digits, so that the window
    // doesn't shrink for a pane with narrow contents.
    column->addStrut(84 * page->fontMetrics().horizontalAdvance('0'));
    column->addWidget(pane.contents);
    column->addLayout(buttonLine({helpButton(entry.helpTopic)}, pane.buttons));
    return page;
}
}

// A QPointer becomes null by itself when the window is deleted, so the command below can test it.
static QPointer<VXPreferencesWindowContoller> preferencesWindow; // null until first opened

VXPreferencesWindowContoller::VXPreferencesWindowContoller()
    : ToolWindow(keys)
    , m_column(new QVBoxLayout(this))
    , m_pages(std::size(paneEntries))
{
    letEscapeClose();
    m_column->setContentsMargins({});
    m_column->setSpacing(0);
    // Makes the window follow the size of the page that is visible. People can't resize it.
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    m_column->addWidget(makeToolbar());
    m_column->addWidget(KVColorView::horizontalLine());
    // Emits toggled and so creates the first page. This must come after makeToolbar(), which fills
    // m_buttons, and after the line, or the page would land above it.
    m_buttons.front()->setChecked(true);
    preferencesWindow = this;
}

void VXPreferencesWindowContoller::offerPaneCommands(QObject *owner)
{
    // Opens the window first, because its constructor is what sets preferencesWindow. If the
    // Online pane is already chosen, setChecked() emits nothing and the page just stays.
    Commands::offer(owner, "openOnlineServices", [] {
        Commands::run("openPreferences");
        const auto *pane = std::ranges::find(paneEntries, Text::OnlinePane, &PaneEntry::title);
        if (preferencesWindow)
            preferencesWindow->m_buttons[pane - paneEntries]->setChecked(true);
    });
}

QWidget *VXPreferencesWindowContoller::makeToolbar()
{
    auto *bar = new KVColorView(&KVAppearance::secondaryBackgroundColor);
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(8, 8, 8, 8);
    line->setSpacing(4);
    line->addStretch();
    for (size_t index = 0; index < std::size(paneEntries); ++index) {
        auto *button = new PaneButton(paneEntries[index]);
        // toggled also comes from the button that is being unchecked, which must not select its
        // page.
        connect(button, &PaneButton::toggled, this, [this, index](bool isChosen) {
            if (isChosen)
                selectPreferences(index);
        });
        line->addWidget(button);
        m_buttons.push_back(button);
    }
    line->addStretch();
    return bar;
}

void VXPreferencesWindowContoller::selectPreferences(size_t index)
{
    // Hidden widgets take no room in a layout. Were two pages visible, they would be stacked and
    // the window would grow to hold both.
    for (QWidget *page : m_pages) {
        if (page)
            page->hide();
    }
    if (!m_pages[index])
        m_column->addWidget(m_pages[index] = makePage(paneEntries[index]));
    m_pages[index]->show();
    // People who choose panes with the arrow keys must keep the focus in the row of buttons.
    if (!testAttribute(Qt::WA_KeyboardFocusChange))
        m_pages[index]->setFocus();
    setWindowTitle(paneEntries[index].title());
}

void VXPreferencesWindowContoller::appWillTerminate()
{
    if (QWidget *field = focusWidget())
        field->clearFocus(); // some fields store their text when they lose the focus
}

// Saves the settings now, because Glintwick reads them from their file.
void VXPreferencesWindowContoller::hideEvent(QHideEvent *)
{
    VXPrefsManager::singleton().savePrefs();
}

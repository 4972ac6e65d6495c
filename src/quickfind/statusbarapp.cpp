#include "quickfind/statusbarapp.h"

#include "core/desktop/statusbar.h"
#include "platform/desktop/activation.h"
#include "platform/desktop/applications.h"
#include "platform/system/bus.h"
#include "quickfind/quickfind.texts.h"

#include <QActionGroup>
#include <QApplication>
#include <QPushButton>
#include <QStandardPaths>

static const QString kindKey = "qfFindType", wasPlacedKey = "didLaunch", placeKey = "windowPosition";

static QString settingsPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Tavrolind/Skelmar.ini";
}

// The desktop knows where Tavrolind is installed. If it isn't installed, use the program in our own folder.
static void openInTavrolind(const QString &url)
{
    const platform::Application ours{.command = {QCoreApplication::applicationDirPath() + "/tavrolind"}};
    if (!platform::launch(platform::applicationsForScheme("tavrolind").value(0, ours), {url}))
        qWarning("Tavrolind could not be started");
}

StatusBarAppAppDelegate::StatusBarAppAppDelegate()
    : m_settings(settingsPath(), QSettings::IniFormat)
    , m_kind(&searchKind(m_settings.value(kindKey).toInt()))
    , m_window(&m_menu)
    , m_icon(QIcon(":/icons/MenuBarIcon.svg"))
{
    fillMenu();
    updateMenuOptions();
    m_window.search = [this](const QString &text) { quickFindAction(text); };
    m_window.wasHidden = [this] { m_settings.setValue(placeKey, m_window.pos()); };
    QApplication::setWindowIcon(m_icon.icon());
    m_icon.setToolTip(Text::QuickFindName());
    m_icon.setContextMenu(&m_menu);
    connect(&m_icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger)
            quickFindMenuButtonClicked();
    });
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state != Qt::ApplicationInactive || !m_window.isVisible() || m_window.isBeingMoved())
            return;
        m_window.hide();
        m_sinceFocusLeft.start();
    });
    m_about.setModal(false);
    m_about.addButton(QMessageBox::Ok)->setIcon({}); // as in Tavrolind
}

StatusBarAppAppDelegate::~StatusBarAppAppDelegate() = default;

void StatusBarAppAppDelegate::fillMenu()
{
    auto *kinds = new QActionGroup(&m_menu);
    for (const SearchKind &kind : searchKinds()) {
        QAction *action = m_menu.addAction(kind.title(), this, [this, &kind] { chooseKind(kind); });
        action->setCheckable(true);
        action->setData(kind.code);
        kinds->addAction(action);
    }
    m_menu.addSeparator();
    m_menu.addAction(Text::OpenTavrolind(), this, [] { openInTavrolind("tavrolind://launch"); });
    m_menu.addAction(Text::AboutQuickFind(), this, &StatusBarAppAppDelegate::quickFindAbout);
    m_menu.addAction(Text::QuitQuickFind(), this, &StatusBarAppAppDelegate::quickFindQuit);
}

// Some panels open the menu with every click, so choosing a kind also opens the window.
void StatusBarAppAppDelegate::chooseKind(const SearchKind &kind)
{
    m_kind = &kind;
    m_settings.setValue(kindKey, kind.code);
    updateMenuOptions();
    showWindow();
}

void StatusBarAppAppDelegate::updateMenuOptions()
{
    for (QAction *action : m_menu.actions())
        action->setChecked(action->data() == m_kind->code);
    m_window.showKind(*m_kind);
}

void StatusBarAppAppDelegate::showWindow()
{
    if (!m_window.isVisible()) {
        m_window.move(m_settings.value(placeKey).toPoint());
        if (!m_settings.value(wasPlacedKey).toBool() || !m_window.isOnScreen())
            m_window.placeAtTopCentre();
        m_settings.setValue(wasPlacedKey, true);
    }
    m_window.open();
}

void StatusBarAppAppDelegate::toggleTavrolindWindow()
{
    m_window.isVisible() ? m_window.hide() : showWindow();
}

// Clicking the panel may take the focus from our window and thereby hide it. Don't open it again then.
void StatusBarAppAppDelegate::quickFindMenuButtonClicked()
{
    constexpr int longestClickMs = 500;
    const bool hasJustHidden = m_sinceFocusLeft.isValid() && m_sinceFocusLeft.elapsed() < longestClickMs;
    m_sinceFocusLeft.invalidate();
    if (!hasJustHidden)
        toggleTavrolindWindow();
}

void StatusBarAppAppDelegate::quickFindAction(const QString &text)
{
    if (!text.isEmpty())
        openInTavrolind(searchUrl(text, *m_kind));
}

void StatusBarAppAppDelegate::quickFindAbout()
{
    m_about.setWindowTitle(Text::AboutQuickFind());
    m_about.setText(Text::QuickFindPurpose(TAVROLIND_VERSION));
    m_about.setIconPixmap(m_icon.icon().pixmap(48, 48));
    m_about.show();
    m_about.raise();
    m_about.activateWindow();
}

void StatusBarAppAppDelegate::serviceOpenFindWindow(const QString &activationToken)
{
    QApplication::beep();
    qInfo("serviceOpenFindWindow");
    platform::useActivationToken(activationToken);
    showWindow();
}

void StatusBarAppAppDelegate::quickFindQuit()
{
    if (auto bus = platform::sessionBus())
        bus->unregisterService(StatusBar::Service); // so that another copy can start right away
    // Quit later, so that the caller gets its reply.
    QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
}

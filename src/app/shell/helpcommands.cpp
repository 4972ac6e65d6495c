/*
 * Fills the help menus with links, feedback and the update check, and carries out those commands.
 * Two tables hold a command name, a title and an address for each link. The menu functions and the
 * offering functions both walk these tables, so a new row gets its menu entry and its handler
 * together. The menu side and the handler side test the same preference and the same feed address,
 * which keeps entries and handlers in step. An update check goes from the command to the feed and
 * comes back later as one message.
 */
#include "app/shell/helpcommands.h"

#include "app/shell/shell.texts.h"
#include "controls/commands/commands.h"
#include "controls/settings/settingswindow.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/webpage.h"
#include "core/preferences/coreprefs.h"
#include "core/web/web.texts.h"
#include "online/updatefeed.h"
#include "platform/system/machine.h"

#include <QSysInfo>
#include <QUrl>
#include <memory>
#include <span>

namespace {
struct HelpLink {
    const char *command;
    TextID title;
    TextID address;
};
using Links = std::span<const HelpLink>;
}

static const HelpLink linksForLearning[] = {
    {"showUsersGuide", Text::MenuUsersGuide, Text::UsersGuideAddress},
    {"openReadMe", Text::MenuReadMe, Text::ReadMeAddress},
    {"showFAQ", Text::MenuFAQ, Text::FAQAddress},
    {"showVideoTutorials", Text::MenuVideoTutorials, Text::VideoTutorialsAddress},
};

static const HelpLink linksToPeople[] = {
    {"showWebPage", Text::MenuWebPage, Text::WebPageAddress},
    {"showForum", Text::MenuForum, Text::ForumAddress},
    {"showTwitter", Text::MenuTwitter, Text::TwitterAddress},
    {"showFacebook", Text::MenuFacebook, Text::FacebookAddress},
};

static const std::pair<HelpTopic, TextID> pagesOfGuide[] = {
    {HelpTopic::GeneralPreferences, Text::GuideOnGeneralPreferences},
    {HelpTopic::Labels, Text::GuideOnLabels},
    {HelpTopic::CatalogingSettings, Text::GuideOnCatalogingSettings},
    {HelpTopic::ExpertSettings, Text::GuideOnExpertSettings},
    {HelpTopic::IgnoreLists, Text::GuideOnIgnoreLists},
    {HelpTopic::AudioCDs, Text::GuideOnAudioCDs},
    {HelpTopic::OnlineServices, Text::GuideOnOnlineServices},
};

// The tag is the number of a HelpTopic. A topic whose text doesn't start with "https:" runs
// through the loop without a match and ends in the log line, just as an unknown tag does.
static void openHelp(int tag)
{
    for (const auto &[topic, address] : pagesOfGuide) {
        if (int(topic) == tag && address().startsWith("https:"))
            return openWebPage(address());
    }
    TavLog(formatText("Users Guide Link to %@ is not in the Strings file yet!", {QString::number(tag)}));
}

static void addLinks(QMenu *menu, Links links)
{
    if (!Prefs::hasWebSite.get())
        return;
    for (const HelpLink &link : links)
        Commands::addTo(menu, link.title(), link.command);
}

void addLinksForLearning(QMenu *menu)
{
    addLinks(menu, linksForLearning);
}

void addLinksToPeople(QMenu *menu)
{
    addLinks(menu, linksToPeople);
    if (Prefs::hasWebSite.get())
        Commands::addTo(menu, Text::MenuSendFeedback(), "sendFeedback");
}

void addUpdateCheck(QMenu *menu)
{
    if (!updateFeedAddress().isEmpty())
        Commands::addTo(menu, Text::MenuCheckForUpdates(), "checkForUpdates");
}

QString feedbackAddress()
{
    // The empty lines at the end leave room to write. Encoding turns them into %0A%0A%0A, while
    // the subject below is already written in encoded form.
    const QString body = QString("Tavrolind " TAVROLIND_VERSION " (%1), %2\n\n\n")
                             .arg(QSysInfo::buildCpuArchitecture(), platform::thisMachine().system);
    return Text::FeedbackAddress() + "?subject=Tavrolind%20Feedback&body=" + QUrl::toPercentEncoding(body);
}

static void tellOfUpdates(const FeedAnswer &answer)
{
    const QString running = Text::RunningVersion(TAVROLIND_VERSION);
    if (!answer.newest) {
        displayMessageAndInformation(
            Text::UpdateCheckFailed(), answer.error.isEmpty() ? Text::FeedNamesNoVersion() : answer.error);
        return;
    }
    const auto &[version, link] = *answer.newest;
    const QString news = Text::NewVersionIsAvailable(version.toString());
    // Normalizing drops zeros at the end. Without it, 7.1 would count as older than 7.1.0, and
    // people would be told of a version they already have. A running version that is newer than
    // the feed's also ends here.
    if (version.normalized() <= QVersionNumber::fromString(TAVROLIND_VERSION).normalized())
        displayMessageAndInformation(Text::NoNewVersion(), running);
    else if (link.isEmpty())
        displayMessageAndInformation(news, running);
    else if (confirm(news, running, Text::ShowNewVersion, Stakes::Low))
        openWebPage(link);
}

static void offerUpdateCheck(QObject *owner)
{
    // The lambdas below are copied, so the flag is shared: all copies must see the same value.
    // While it is true, the command is disabled and no second request can start.
    const auto isChecking = std::make_shared<bool>(false);
    const auto answered = [=](const FeedAnswer &answer) {
        RunLoop::after(0, owner, [=] { // later, so that it doesn't cover another question
            *isChecking = false;
            // The flag is cleared before this call, because a question may wait here for its
            // answer and the command should be available meanwhile.
            tellOfUpdates(answer);
        });
    };
    const auto check = [=] {
        *isChecking = true;
        askUpdateFeed(updateFeedAddress(), owner, answered);
    };
    Commands::offer(
        owner, "checkForUpdates", check, [=] { return !*isChecking && !updateFeedAddress().isEmpty(); });
}

static void offerWebSite(QObject *owner)
{
    for (const Links links : {Links(linksForLearning), Links(linksToPeople)}) {
        // The handlers keep a reference to the row itself. That works because the rows are in
        // static tables, not in the span, which is gone after the loop.
        for (const HelpLink &link : links)
            Commands::offer(owner, link.command, [&link] { openWebPage(link.address()); });
    }
    Commands::offer(owner, "sendFeedback", [] { openWebPage(feedbackAddress()); });
    Commands::offer(owner, "openHelp", Commands::Run(openHelp));
}

void offerHelpCommands(QObject *owner)
{
    if (Prefs::hasWebSite.get())
        offerWebSite(owner);
    // Doesn't depend on the web site preference, only on whether there is a feed address.
    offerUpdateCheck(owner);
}

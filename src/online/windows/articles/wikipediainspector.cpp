#include "online/windows/articles/wikipediainspector.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemmenus.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/placewriting.h"
#include "controls/dialogs/toolwindowlist.h"
#include "controls/look/colorview.h"
#include "controls/widgets/colorbutton.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/webpage.h"
#include "online/services/onlineprefs.h"
#include "online/services/services.texts.h"
#include "online/windows/articles/articles.texts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QLocale>
#include <QMenu>
#include <QPointer>
#include <QScrollArea>

static const Pref<QString> storedLanguage{"pWWLang"};
static constexpr int edge = 10;
static constexpr double restOfSelection = 0.4; // in seconds; people move through items faster than that

static QPointer<VXWikipediaInspector> shownWindow; // there is only one window

static bool hasAccount()
{
    return !Prefs::geoNamesUserName.get().trimmed().isEmpty();
}

static bool isSamePlace(const std::optional<ExifPosition> &one, const std::optional<ExifPosition> &other)
{
    return one && other ? one->latitude == other->latitude && one->longitude == other->longitude
                        : !one && !other;
}

static QComboBox *languageMenu()
{
    auto *menu = new QComboBox;
    menu->setAccessibleName(Text::LanguageOfArticles());
    menu->setToolTip(Text::LanguageOfArticles());
    for (const char *code : {"en", "de", "nl", "fr", "ja", "es", "it"})
        menu->addItem(QLocale::languageToString(QLocale(code).language()), code);
    const QString stored = storedLanguage.get();
    const QString wanted = stored.isEmpty() ? QLocale::languageToCode(QLocale().language()) : stored;
    menu->setCurrentIndex(qMax(0, menu->findData(wanted, Qt::UserRole, Qt::MatchFixedString)));
    return menu;
}

// Addresses often contain long names. Lets them break after underscores, too.
static QString linkThatWraps(const QString &address)
{
    const QString shown = QUrl(address).toDisplayString(QUrl::RemoveScheme).mid(2).toHtmlEscaped();
    return QString("<a href=\"%1\">%2</a>")
        .arg(address.toHtmlEscaped(), QString(shown).replace('_', "_\u200B"));
}

VXWikipediaInspector::VXWikipediaInspector()
    : SelectionPanel(keys, restOfSelection)
    , m_languages(languageMenu())
    , m_articles(new QScrollArea)
    , m_note(new EmptyStateView(m_articles))
{
    setWindowTitle(Text::WikipediaInspector());
    m_articles->setWidgetResizable(true);
    m_articles->setFrameShape(QFrame::NoFrame);
    m_articles->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_articles->setBackgroundRole(QPalette::Window);
    connect(m_languages, &QComboBox::activated, this, [this] {
        storedLanguage.set(m_languages->currentData().toString());
        askAgain();
    });

    auto *bar = new QHBoxLayout;
    bar->setContentsMargins(edge, edge, edge, edge);
    bar->addWidget(m_languages);
    bar->addStretch();
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addLayout(bar);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_articles, 1);
    resize(46 * fontMetrics().horizontalAdvance('0'), 32 * fontMetrics().height());

    using namespace Notify;
    Notifications::center().observe({MetadataChanged, ItemsMetadataChanged, BulkChangeDone}, this, [this] {
        if (!m_place.position) // it may have a position now
            showSelectionLater();
    });
    Prefs::geoNamesUserName.observe(this, [this] {
        if (!isVisible())
            m_place = {}; // makes it ask again when it's shown the next time
        askAgain();
    });
    shownWindow = this;
    askAgain();
}

void VXWikipediaInspector::showNear(const ExifPosition &position)
{
    Commands::run(command, ToolWindowList::staysOpen);
    if (!shownWindow)
        return;
    shownWindow->keepWhatIsShown();
    const Place selected = placeOfFirst(ask<ItemWindows>()->frontmostSelection());
    shownWindow->showPlace(isSamePlace(selected.position, position) ? selected : Place{position});
}

VXWikipediaInspector::Place VXWikipediaInspector::placeOfFirst(const ItemList &items)
{
    const ItemRef item = items.value(0);
    return {item ? item->geotag() : std::nullopt, item};
}

void VXWikipediaInspector::showPlace(const Place &place)
{
    const bool isAnswered = isSamePlace(place.position, m_place.position) && m_answer.trouble.isEmpty();
    m_place = place;
    m_seen = place.item ? asSeen({place.item}) : ItemsAsSeen();
    if (!isAnswered)
        askAgain();
    else if (!m_question.isWaiting())
        showArticles();
}

void VXWikipediaInspector::askAgain()
{
    m_question.cancel();
    m_answer = {};
    showArticles();
    if (!m_place.position || !hasAccount())
        return;
    m_question.findArticles(
        *m_place.position, m_languages->currentData().toString(), [this](const Answer &answer) {
            m_answer = answer;
            showArticles();
        });
    m_note->setState({{}, Text::LoadingArticles.withEllipsis()});
}

EmptyState VXWikipediaInspector::reasonForNone() const
{
    if (!hasAccount())
        return {"GPS_Pin", Text::ArticlesNeedAccount(), Text::GeoNamesNeedsAccount(),
            {{Text::OpenPreferences(), "openOnlineServices"}}};
    if (!m_place.position)
        return {"GPS_Pin", Text::NoPlaceForArticles(), Text::SelectItemWithPosition()};
    if (!m_answer.trouble.isEmpty())
        return {"caution", Text::ArticlesFailed(), m_answer.trouble};
    return m_answer.found.isEmpty() ? EmptyState{"GPS_Pin", Text::NoArticlesHere()} : EmptyState();
}

void VXWikipediaInspector::showArticles()
{
    auto *list = new QWidget;
    auto *column = new QVBoxLayout(list);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (const EncyclopediaArticle &article : std::as_const(m_answer.found))
        column->addWidget(makeArticle(article));
    column->addStretch();
    m_articles->setWidget(list);
    m_note->setState(reasonForNone());
}

static QLabel *wrappingLabel(Qt::TextFormat format, const QString &text, Qt::TextInteractionFlags use)
{
    auto *label = new QLabel;
    label->setTextFormat(format);
    label->setText(text);
    label->setWordWrap(true);
    label->setTextInteractionFlags(use);
    return label;
}

static QWidget *headerOfArticle(const QString &title)
{
    auto *header = new KVColorView(&KVAppearance::sectionHeaderBackgroundColor);
    QLabel *label = wrappingLabel(Qt::PlainText, title, Qt::TextSelectableByMouse);
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);
    auto *line = new QHBoxLayout(header);
    line->setContentsMargins(edge, edge / 2, edge, edge / 2);
    line->addWidget(label);
    return header;
}

QWidget *VXWikipediaInspector::makeArticle(const EncyclopediaArticle &article)
{
    auto *view = new QWidget;
    auto *column = new QVBoxLayout(view);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(headerOfArticle(article.title));
    auto *contents = new QVBoxLayout;
    contents->setContentsMargins(edge, edge, edge, edge);
    contents->setSpacing(edge);
    column->addLayout(contents);
    if (!article.summary.isEmpty())
        contents->addWidget(wrappingLabel(
            Qt::PlainText, article.summary, Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard));
    if (!article.link.isEmpty()) {
        QLabel *link = wrappingLabel(Qt::RichText, linkThatWraps(article.link),
            Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        link->setToolTip(article.link.toHtmlEscaped());
        connect(link, &QLabel::linkActivated, link, openWebPage);
        contents->addWidget(link);
    }
    auto *line = new QHBoxLayout;
    if (m_place.item && holdsXmp(*m_place.item) && m_place.item->isEditable()) {
        auto *tools = new VXPopupButton("gear", Text::ArticleCommands());
        addItemEntry(tools->menu(), Text::CopyToCaption(), [this, article] { copyToCaption(article); });
        line->addWidget(tools);
    }
    if (article.kilometres)
        line->addWidget(new QLabel(Text::DistanceOfArticle(*article.kilometres)));
    line->addStretch();
    contents->addLayout(line);
    return view;
}

void VXWikipediaInspector::copyToCaption(const EncyclopediaArticle &article)
{
    if (!m_place.item || !m_seen.stillHold())
        return;
    QStringList parts{article.summary, article.link,
        Text::ArticleSource() + "\nhttps://creativecommons.org/licenses/by-sa/3.0/"};
    parts.removeAll(QString());
    changeItems({m_place.item}, {Text::WritingCaption, Text::ToWriteCaption}, [&](const VextalItem &) {
        ItemChange change;
        change.texts.insert(IptcText::Caption, parts.join("\n\n"));
        return change;
    });
}

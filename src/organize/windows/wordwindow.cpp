#include "organize/windows/wordwindow.h"

#include "catalog/records/fields.texts.h"
#include "controls/commands/commands.h"
#include "controls/commands/commands.texts.h"
#include "controls/commands/itemwindows.h"
#include "controls/commands/socialtags.h"
#include "controls/dialogs/namedialog.h"
#include "controls/look/colorview.h"
#include "controls/settings/bindings.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/emptystate.h"
#include "controls/widgets/listbuttons.h"
#include "controls/widgets/searchfield.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "organize/windows/windows.texts.h"
#include "organize/windows/wordtreemodel.h"
#include "organize/words/wordedits.h"
#include "organize/words/wordimport.h"
#include "organize/words/wordlist.h"
#include "organize/words/wordliststep.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"
#include "search/query/findquery.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QFileDialog>
#include <QMenu>
#include <QPushButton>
#include <QTreeView>

using Kind = WordLists::Kind;

static constexpr quint64 largestImport = 64 << 20;
static const Pref<QStringList> recentWordFilters{"recentWordFilters"};

WordWindow::WordWindow(Keys keys, Kind kind, const Look &look)
    : FloatingPanel(keys)
    , m_kind(kind)
    , m_look(look)
    , m_list(WordList::of(kind))
    , m_model(new WordTreeModel(kind, this))
    , m_tree(new QTreeView)
    , m_filter(new SearchField(Text::FilterWords(), recentWordFilters))
    , m_nothing(new EmptyStateView(m_tree))
    , m_commands(new QMenu(this))
{
    setWindowTitle(look.title());
    m_tree->setModel(m_model);
    m_tree->setAccessibleName(look.title());
    m_tree->setHeaderHidden(true);
    m_tree->setFrameShape(QFrame::NoFrame);
    m_tree->setUniformRowHeights(true);
    m_tree->setRootIsDecorated(kind == Kind::Keywords);
    m_tree->setSelectionMode(QTreeView::ExtendedSelection);
    m_tree->setEditTriggers(QTreeView::NoEditTriggers); // editing starts with the command
    m_tree->setDragDropMode(kind == Kind::Keywords ? QTreeView::DragDrop : QTreeView::DragOnly);
    m_tree->setContextMenuPolicy(Qt::CustomContextMenu);
    m_model->renamed = [this](const QString &from, const QString &to) {
        if (renameWord(m_kind, from, to))
            select(to);
        comeBack();
    };
    addCommands();

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    auto *top = new QHBoxLayout;
    top->setContentsMargins(10, 8, 10, 8);
    top->addWidget(m_filter);
    column->addLayout(top);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(m_tree, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(options());
    resize(46 * fontMetrics().horizontalAdvance('0'), 34 * fontMetrics().height());

    connect(m_filter, &QLineEdit::textChanged, this, [this](const QString &text) {
        showWords();
        if (const QStringList best = m_shown.suggestions(text, 1); !best.isEmpty())
            select(best.first());
    });
    connect(m_tree, &QTreeView::customContextMenuRequested, this,
        [this](const QPoint &point) { m_commands->popup(m_tree->viewport()->mapToGlobal(point)); });
    connect(m_tree, &QTreeView::activated, this, &WordWindow::giveToSelection);
    const auto noteUnfolded = [this](const QModelIndex &index, bool isUnfolded) {
        if (!m_filter->text().trimmed().isEmpty())
            return;
        if (isUnfolded)
            m_unfolded << m_model->word(index);
        else
            m_unfolded.remove(m_model->word(index));
    };
    connect(m_tree, &QTreeView::expanded, this, [=](const QModelIndex &index) { noteUnfolded(index, true); });
    connect(
        m_tree, &QTreeView::collapsed, this, [=](const QModelIndex &index) { noteUnfolded(index, false); });
    Notifications::center().observe(Notify::WordListChanged, this, [this] { showWords(); });
}

QAction *WordWindow::addCommand(TextID title, const QKeySequence &key, Command run, Needs needs)
{
    QAction *command = m_commands->addAction(title(), this, run);
    command->setShortcut(key);
    command->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    m_tree->addAction(command);
    const auto validate = [=, this] {
        const qsizetype count = m_tree->selectionModel()->selectedIndexes().size();
        command->setEnabled(needs == Needs::Nothing || count == 1 || (count > 1 && needs == Needs::Words));
    };
    connect(m_tree->selectionModel(), &QItemSelectionModel::selectionChanged, command, validate);
    connect(m_model, &QAbstractItemModel::modelReset, command, validate);
    return command;
}

void WordWindow::addTagSearch(TextTaking<1> title, void (*search)(const QString &tag))
{
    const auto tag = [this] { return selectedWord().section('|', -1); };
    QAction *command = m_commands->addAction(QString(), this, [=] { search(tag()); });
    connect(m_commands, &QMenu::aboutToShow, command, [=, this] {
        command->setVisible(selectedWords().size() == 1);
        command->setText(title(stringNoBlanks(tag())).replace("&", "&&"));
    });
}

void WordWindow::addCommands()
{
    addCommand(Text::AddToSelection, {}, &WordWindow::giveToSelection, Needs::Words);
    addCommand(Text::FindItemsWithWord, {}, &WordWindow::findItems, Needs::OneWord);
    if (m_kind == Kind::Keywords) {
        addTagSearch(Text::SearchPixelfed, TavSocMedConnector::searchForTagOnPixelfed);
        addTagSearch(Text::SearchMastodon, TavSocMedConnector::searchForTagOnMastodon);
    }
    m_commands->addSeparator();
    m_addCommand = addCommand(Text::NewWord, Qt::Key_Insert, &WordWindow::addWord, Needs::Nothing);
    QAction *rename = addCommand(Text::RenameWord, {}, &WordWindow::editName, Needs::OneWord);
    // F2 belongs to the menu bar, which forwards it to the active window.
    rename->setText(rename->text() + "\tF2");
    Commands::offer(
        this, "renameItem", [this] { editName(); }, [rename] { return rename->isEnabled(); });
    m_deleteCommand =
        addCommand(Text::DeleteFromList, QKeySequence::Delete, &WordWindow::deleteWords, Needs::Words);
    addCommand(Text::RemoveFromAllItems, {}, &WordWindow::removeFromAllItems, Needs::OneWord);
    m_commands->addSeparator();
    addCommand(Text::ImportWords, {}, &WordWindow::importWords, Needs::Nothing);
    QAction *appends = m_commands->addAction(Text::ImportAppends());
    appends->setCheckable(true);
    Prefs::importAppendsWords.follow(appends, [appends](bool isOn) { appends->setChecked(isOn); });
    connect(appends, &QAction::toggled, appends, [](bool isOn) { Prefs::importAppendsWords.set(isOn); });
}

static QComboBox *destinationButton()
{
    auto *button = new QComboBox;
    button->addItems({Text::GiveAsKeywords(), Text::GiveAsTags(), Text::GiveAsBoth()});
    button->setAccessibleName(Text::GiveAs());
    Prefs::keywordDestination.follow(
        button, [button](KeywordDestination destination) { button->setCurrentIndex(int(destination)); });
    QObject::connect(button, &QComboBox::activated, button,
        [](int index) { Prefs::keywordDestination.set(KeywordDestination(index)); });
    return button;
}

QWidget *WordWindow::options()
{
    auto *commands = new VXPopupButton("gear", Text::ListCommands());
    commands->setMenu(m_commands);
    auto *line = new QHBoxLayout;
    line->setSpacing(4);
    line->addWidget(buttonFor(m_addCommand, "ToolbarButtonPlus"));
    line->addWidget(buttonFor(m_deleteCommand, "Minus"));
    line->addWidget(commands);
    line->addStretch(1);
    if (m_kind == Kind::Keywords)
        line->addWidget(destinationButton());
    line->addWidget(plainButton(Text::AddToSelection(), [this] { giveToSelection(); }));

    auto *bar = new KVColorView(&KVAppearance::secondaryBackgroundColor);
    auto *column = new QVBoxLayout(bar);
    column->setContentsMargins(10, 8, 10, 10);
    column->setSpacing(8);
    column->addLayout(line);
    column->addWidget(bound(new QCheckBox(m_look.onlyFromList()), m_list.onlyFromListPref));
    column->addWidget(bound(new QCheckBox(m_look.autoAdd()), m_list.autoAddPref));
    return bar;
}

bool WordWindow::event(QEvent *event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
        showWords(); // someone else may have changed the list
    return FloatingPanel::event(event);
}

void WordWindow::showWords()
{
    if (!isVisible())
        return;
    const Result error = m_list.state();
    const QString filter = m_filter->text().trimmed();
    const Words &all = m_list.words();
    const Words shown = filter.isEmpty() ? all : all.containing(filter);
    if (error)
        m_nothing->setState({"caution", Text::ListCannotBeRead(), resultText(error)});
    else if (all.count() == 0)
        m_nothing->setState({"FilterLabel", Text::ListIsEmpty(), m_look.advice()});
    else if (shown.count() == 0)
        m_nothing->setState({"magnifying-glass", Text::NoWordHasThis()});
    else
        m_nothing->setState({});
    show(shown);
}

// Keeps the selection and expanded rows.
void WordWindow::show(const Words &words)
{
    if (words == m_shown)
        return;
    const QString selected = selectedWord();
    m_shown = words;
    m_model->setWords(words);
    constexpr qsizetype mostUnfolded = 500;
    if (!m_filter->text().trimmed().isEmpty() && words.count() <= mostUnfolded) {
        m_tree->expandAll();
    } else {
        for (const QSet<QString> unfolded = m_unfolded; const QString &word : unfolded) {
            const QModelIndex index = m_model->indexOf(word);
            m_tree->setExpanded(index, m_model->word(index) == word);
        }
    }
    select(selected);
}

void WordWindow::select(const QString &word)
{
    const QModelIndex index = word.isEmpty() ? QModelIndex() : m_model->indexOf(word);
    m_tree->setCurrentIndex(index.isValid() ? index : m_model->index(0, 0));
    m_tree->scrollTo(m_tree->currentIndex());
}

QStringList WordWindow::selectedWords() const
{
    QStringList words;
    for (const QModelIndex &index : m_tree->selectionModel()->selectedIndexes())
        words << m_model->word(index);
    return words;
}

void WordWindow::addWord()
{
    const QString above = m_kind == Kind::Keywords ? selectedWord().section('|', 0, -2) : QString();
    NameDialog dialog(Text::NewWord(),
        m_kind == Kind::Keywords ? Text::NewKeywordPrompt() : Text::NewPersonPrompt(),
        above.isEmpty() ? QString() : above + '|');
    if (dialog.exec() != QDialog::Accepted)
        return;
    m_filter->clear();
    if (changeWordList(m_kind, [&](Words &words) { words.add({dialog.name()}); }))
        select(m_shown.cleaned(dialog.name()));
}

void WordWindow::editName()
{
    m_tree->edit(m_tree->currentIndex());
}

void WordWindow::deleteWords()
{
    const QStringList gone = selectedWords();
    // The filter may hide what is below them.
    const bool haveMoreBelow = std::ranges::any_of(
        gone, [&](const QString &word) { return !m_list.words().children(word).empty(); });
    const auto count = quint64(gone.size());
    const QString question = haveMoreBelow
        ? (count == 1 ? Text::DeleteWordAndBelowQuestion(gone.first())
                      : Text::DeleteWordsAndBelowQuestion(count))
        : (count == 1 ? Text::DeleteWordQuestion(gone.first()) : Text::DeleteWordsQuestion(count));
    if (!confirm(question, Text::ItemsKeepWords(), Text::Delete, Stakes::Low))
        return;
    changeWordList(m_kind, [&](Words &words) {
        for (const QString &word : gone)
            words.remove(word);
    });
}

void WordWindow::removeFromAllItems()
{
    bulkRemoveWord(m_kind, selectedWord());
    comeBack();
}

// After long work, a message brings the main window to the front, so bring this one back.
void WordWindow::comeBack()
{
    if (isVisible() && !isActiveWindow())
        showGUI();
}

void WordWindow::giveToSelection()
{
    giveWords(m_kind, selectedWords(), ask<ItemWindows>()->frontmostSelection());
}

void WordWindow::findItems()
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    const int error = m_kind == Kind::Keywords
        ? findAddStringParamToQuery(query, FindKind::Tags, FindTags::OneIs, selectedWord())
        : findAddStringParamToQuery(query, FindKind::People, FindPeople::OneIs, selectedWord());
    if (!error)
        ask<ItemWindows>()->runQuery(query);
}

void WordWindow::importWords()
{
    const QString path = QFileDialog::getOpenFileName(this, Text::ImportWords());
    if (path.isEmpty())
        return;
    QByteArray file;
    if (const int error = feLoadFile(path, &file, largestImport))
        return ioErrorNameRef(Text::ToImportWords, error, path);
    const QStringList imported = wordsOfTextFile(file);
    const bool appends = Prefs::importAppendsWords.get() || m_list.words().count() == 0;
    if (imported.isEmpty())
        return displayMessageAndInformation(Text::NothingToImport(), path);
    if (!appends && !confirm(Text::ReplaceListQuestion(), Text::ItemsKeepWords(), Text::Replace))
        return;
    changeWordList(m_kind, [&](Words &words) {
        if (!appends)
            words.clear();
        words.add(imported);
    });
}

QSRKeywordsController::QSRKeywordsController()
    : WordWindow(keys, Kind::Keywords,
        {Text::Keywords, Text::KeywordListAdvice, Text::OnlyKeywordsFromList, Text::AddKeywordsAutomatically})
{
}

QSRPeopleController::QSRPeopleController()
    : WordWindow(keys, Kind::People,
        {Text::People, Text::PeopleListAdvice, Text::OnlyPeopleFromList, Text::AddPeopleAutomatically})
{
}

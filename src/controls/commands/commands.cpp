/*
 * Keeps, for each command name, the objects that offer it, and picks one of them at the moment a
 * command is validated or run. Both state() and run() go through nearestOffer(), which tries the
 * focused text field, then the focus widget and its parents, then objects that aren't widgets.
 * Menu items made by addTo() hold only the name and tag, so they follow the focus without being
 * connected to an owner.
 */
#include "controls/commands/commands.h"

#include <QApplication>
#include <QClipboard>
#include <QHash>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QTextEdit>
#include <optional>

#include "controls/commands/commandicons.h"
#include "controls/commands/commands.texts.h"
#include "core/base/undo.h"

namespace {
// The owner becomes null when it is deleted, but the entry stays until the name is offered again.
// Code that reads the list must therefore expect null owners.
struct Offer {
    QPointer<QObject> owner;
    Commands::Run run;
    Commands::Validate validate;
};

struct FieldCommand {
    const char *name;
    void (QLineEdit::*run)();
    bool (*isEnabled)(const QLineEdit &field);
};
}

static const FieldCommand fieldCommands[] = {
    {"undo", &QLineEdit::undo, [](const QLineEdit &field) { return field.isUndoAvailable(); }},
    {"redo", &QLineEdit::redo, [](const QLineEdit &field) { return field.isRedoAvailable(); }},
    {"cut", &QLineEdit::cut,
        [](const QLineEdit &field) { return field.hasSelectedText() && !field.isReadOnly(); }},
    {"paste", &QLineEdit::paste,
        [](const QLineEdit &field) {
            return !field.isReadOnly() && !QApplication::clipboard()->text().isEmpty();
        }},
    {"delete", &QLineEdit::del,
        [](const QLineEdit &field) { return field.hasSelectedText() && !field.isReadOnly(); }},
    {"selectAll", &QLineEdit::selectAll, [](const QLineEdit &field) { return !field.text().isEmpty(); }},
};

static QHash<QString, QList<Offer>> &offers()
{
    static auto *all = new QHash<QString, QList<Offer>>;
    return *all;
}

// An empty result lets the search go on to the parents of the field; a disabled offer ends it. So
// "delete" without selected text is disabled and can't fall through to delete items, while "undo"
// with nothing to undo passes on to whoever else offers it.
static std::optional<Offer> offerOfField(QLineEdit *field, const QString &name)
{
    if (name == "copy") {
        // The functions hold the plain pointer, so such an offer is made anew for each request and
        // used at once, never stored.
        return Offer{
            field, [=](int) { field->copy(); }, [=](int) { return CommandState{field->hasSelectedText()}; }};
    }
    const bool hasNothingToUndo =
        (name == "undo" && !field->isUndoAvailable()) || (name == "redo" && !field->isRedoAvailable());
    for (const FieldCommand &command : fieldCommands) {
        if (name == command.name && !hasNothingToUndo) {
            return Offer{field, [=](int) { (field->*command.run)(); },
                [=](int) { return CommandState{command.isEnabled(*field)}; }};
        }
    }
    return {};
}

// Read-only text doesn't take keys from the menu's shortcuts. If nothing is selected in it, "copy" copies the
// item that the text describes.
static std::optional<Offer> offerOfText(QTextEdit *text, const QString &name)
{
    if (name == "copy" && text->textCursor().hasSelection())
        return Offer{text, [=](int) { text->copy(); }, {}};
    if (name == "selectAll")
        return Offer{text, [=](int) { text->selectAll(); }, {}};
    if (name == "undo" && text->document()->isUndoAvailable())
        return Offer{text, [=](int) { text->undo(); }, {}};
    if (name == "redo" && text->document()->isRedoAvailable())
        return Offer{text, [=](int) { text->redo(); }, {}};
    return {};
}

// Number fields and editable menus have the focus in place of the text field in them.
static QWidget *typedInto(QWidget *focus)
{
    // The focus proxy tells the inner field of a spin box or combo box from a text field that
    // merely happens to be a child of the focus widget.
    auto *field = focus ? focus->findChild<QLineEdit *>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
    return field && field->focusProxy() == focus ? field : focus;
}

static std::optional<Offer> offerOfTyping(QWidget *focus, const QString &name)
{
    focus = typedInto(focus);
    if (auto *field = qobject_cast<QLineEdit *>(focus))
        return offerOfField(field, name);
    if (auto *text = qobject_cast<QTextEdit *>(focus))
        return offerOfText(text, name);
    return {};
}

// If another program is in front, as when a script runs, this returns a window that offers the command.
static QWidget *windowInFront(const QList<Offer> &candidates)
{
    if (QWidget *window = QApplication::activeWindow())
        return window;
    for (const Offer &offer : candidates) {
        const auto *widget = qobject_cast<QWidget *>(offer.owner);
        if (widget && widget->isVisible())
            return widget->window();
    }
    return nullptr;
}

static std::optional<Offer> nearestOffer(const QString &name)
{
    // A copy, and value() adds no entry for an unknown name.
    const QList<Offer> candidates = offers().value(name);
    QWidget *window = windowInFront(candidates);
    // Without a focus widget the search starts at the window itself; without a window, only
    // objects that aren't widgets remain.
    QWidget *focus = window && window->focusWidget() ? window->focusWidget() : window;
    if (const auto offer = offerOfTyping(focus, name))
        return offer;
    // Widgets are the outer loop, so nearness to the focus decides and not the order in which the
    // offers were made. The climb follows parentWidget(), which leads from a dialog on to its
    // parent.
    for (const QWidget *widget = focus; widget; widget = widget->parentWidget()) {
        for (const Offer &offer : candidates) {
            if (offer.owner == widget)
                return offer;
        }
    }
    // Here the order does count: the first object that still exists wins.
    for (const Offer &offer : candidates) {
        if (offer.owner && !offer.owner->isWidgetType())
            return offer;
    }
    return {};
}

static CommandState stateOf(const std::optional<Offer> &offer, int tag)
{
    if (!offer)
        return {false};
    return offer->validate ? offer->validate(tag) : CommandState();
}

void Commands::offer(QObject *owner, const QString &name, Run run, Validate validate)
{
    QList<Offer> &list = offers()[name];
    // Removes entries of deleted owners and an earlier offer by the same owner, so offering a name
    // twice replaces the functions. The new entry goes to the end of the list.
    list.removeIf([&](const Offer &offer) { return !offer.owner || offer.owner == owner; });
    list.append({owner, std::move(run), std::move(validate)});
}

void Commands::offer(
    QObject *owner, const QString &name, std::function<void()> run, std::function<bool()> isEnabled)
{
    offer(
        owner, name, [=](int) { run(); }, [=](int) { return CommandState{!isEnabled || isEnabled()}; });
}

bool Commands::isOffered(const QString &name)
{
    // A list that isn't empty proves nothing, since all its owners may be deleted.
    return std::ranges::any_of(
        offers().value(name), [](const Offer &offer) { return !offer.owner.isNull(); });
}

static CommandState stateOfStep(TextID title, const QString &step)
{
    // Without a step the command is enabled only while the UndoManager is busy, and the title
    // stays null, so the menu keeps its usual one.
    return step.isNull() ? CommandState{UndoManager::singleton().isBusy()}
                         : CommandState{.title = title(step)};
}

CommandState Commands::stateOfUndo()
{
    return stateOfStep(Text::UndoStep, UndoManager::singleton().undoName());
}

CommandState Commands::stateOfRedo()
{
    return stateOfStep(Text::RedoStep, UndoManager::singleton().redoName());
}

bool Commands::fieldLeavesKeyAlone(const QKeyEvent &key)
{
    QWidget *focus = typedInto(QApplication::focusWidget());
    const bool isField = qobject_cast<QLineEdit *>(focus) || qobject_cast<QTextEdit *>(focus);
    // Qt's fields delete text with these keys, but people want to update the catalog or go to the keywords.
    const QKeyCombination pressed = key.keyCombination();
    if (isField && (pressed == (Qt::CTRL | Qt::Key_U) || pressed == (Qt::CTRL | Qt::Key_K)))
        return true;
    // A field with typed text to undo yields an offer, so it keeps the key. With nothing to undo
    // there is no offer, and the menu gets the key. Redo works the same way.
    const bool isUndo = key.matches(QKeySequence::Undo);
    return isField && (isUndo || key.matches(QKeySequence::Redo))
        && !offerOfTyping(focus, isUndo ? "undo" : "redo");
}

CommandState Commands::state(const QString &name, int tag)
{
    return stateOf(nearestOffer(name), tag);
}

bool Commands::run(const QString &name, int tag)
{
    const std::optional<Offer> offer = nearestOffer(name);
    // Checks the same offer that is run next. Looking it up twice could validate one object and
    // run another.
    if (!stateOf(offer, tag).enabled)
        return false;
    offer->run(tag);
    return true;
}

// If the new title begins with the usual one, it keeps the shortcut letter.
static QString menuText(const QString &usual, QString title)
{
    // With "&Undo" as the usual title, "Undo R&D" first becomes "Undo R&&D", so that its ampersand
    // is shown, and then "&Undo R&&D". A title that begins differently has no shortcut letter.
    const QString plain = QString(usual).remove('&');
    title.replace("&", "&&");
    return title.startsWith(plain) ? usual + title.sliced(plain.size()) : title;
}

QAction *Commands::addTo(QMenu *menu, const QString &title, const QString &name, int tag)
{
    QAction *action = menu->addAction(title);
    action->setObjectName(name);
    action->setData(tag);
    QObject::connect(action, &QAction::triggered, action, [=] {
        // A step of its own even if a screen reader triggers the command, without a click or a key.
        const UndoScope step;
        run(name, tag);
    });
    QObject::connect(menu, &QMenu::aboutToShow, action, [=] {
        const CommandState now = state(name, tag);
        action->setEnabled(now.enabled);
        // An unchecked item isn't checkable either, so choosing it doesn't toggle a mark. Any mark
        // is set afresh each time the menu opens.
        action->setCheckable(now.checked);
        action->setChecked(now.checked);
        action->setText(now.title.isNull() ? title : menuText(title, now.title));
        action->setIcon(now.icon.isNull() ? iconOfCommand(name) : now.icon);
    });
    QObject::connect(menu, &QMenu::aboutToHide, action, [=] { action->setEnabled(true); });
    return action;
}

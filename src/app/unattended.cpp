/*
 * Lets a script run the program over the bus, without a person at the screen. An alert goes out as
 * a signal and waits in its own event loop until a call brings the code of a button. Menu commands
 * and selections go through the program's request queue, so they run in the order in which they
 * arrive. Answers to alerts bypass that queue, because a queued command may be the one that is
 * waiting.
 */
#include "app/appdelegate.h"
#include "app/busobject.h"
#include "app/mainmenu.h"
#include "app/scripting.h"
#include "browser/mainwindowcontroller.h"
#include "core/feedback/alerts.h"

#include <QEventLoop>

namespace {
// A question that waits for its answer. If another question comes up meanwhile, that one is answered first.
struct Question {
    QEventLoop waiting;
    qsizetype buttons = 0;
};
}
static QList<Question *> openQuestions;

namespace {
struct AlertsOnBus : AlertPresenter {
    explicit AlertsOnBus(BusObject &bus)
        : bus(bus)
    {
    }
    int present(const Alert &alert) override;
    BusObject &bus;
};
}

int AlertsOnBus::present(const Alert &alert)
{
    if (const int answer = logAlert(alert); answer != AlertAnswer::NobodyThere)
        return answer;
    // The list holds a pointer to this local object, which exists while exec() runs below. It is
    // added before the signal is sent, so that even a quick answer finds it.
    Question question{QEventLoop(), alert.buttons.size()};
    openQuestions << &question;
    bus.send("AlertShown", {alert.message, alert.information, alert.buttons});
    return question.waiting.exec();
}

static void answerAlert(const BusCall &call)
{
    const int code = call.argument<int>(0);
    // The code is checked against the newest question. If that has two buttons, FirstButton and
    // FirstButton + 1 are valid, and FirstButton + 2 is refused.
    if (openQuestions.isEmpty() || code < AlertAnswer::FirstButton
        || code - AlertAnswer::FirstButton >= openQuestions.last()->buttons) {
        call.fail(QDBusError::InvalidArgs, "No open question has that button");
        return;
    }
    call.reply();
    // The code becomes the result of exec() and so of present(). Once the question is off the
    // list, the next answer goes to the one that was waiting before it.
    openQuestions.takeLast()->waiting.exit(code);
}

// Reply first, since the command may ask a question.
static void runMenuCommand(const MainMenu &menu, const BusCall &call)
{
    QAction *item = menu.enabledItem(call.argument<QString>(0), call.argument<QString>(1));
    if (!item) {
        call.fail(QDBusError::InvalidArgs, "No such menu command, or it is disabled");
        return;
    }
    call.reply();
    item->trigger();
}

void offerUnattendedUse(BusObject &bus, AppDelegate &program)
{
    static const Installed<AlertsOnBus> alerts(bus); // the bus object lives as long as the process
    bus.add(QList<BusSignal>{{"AlertShown", {"s message", "s information", "as buttons"}}});

    // The handlers below use the window and the program long after this function has returned, so
    // both must live as long as calls can arrive.
    VXMainWindowController &window = program.mainWindow();
    // The steps return false if what the script named doesn't exist.
    const auto drive = [&](std::function<bool(const BusCall &)> step) {
        return [&program, step](const BusCall &call) {
            // Both queued functions get a copy of this pointer, which is how the result of the
            // step reaches the reply.
            const auto isFound = std::make_shared<bool>();
            program.requestQueue().add([=] { *isFound = step(call); });
            // Replies after the window has handled the step.
            program.requestQueue().add([=] {
                if (*isFound)
                    call.reply();
                else
                    call.fail(QDBusError::InvalidArgs, "Not found: " + call.argument<QString>(0));
            });
        };
    };
    bus.add(QList<BusMethod>{
        {"AnswerAlert", {"i code"}, {}, answerAlert},
        {"RunMenuCommand", {"s item", "s menu"}, {},
            [&](const BusCall &call) {
                // The item is looked up when its turn comes, not when the call arrives, since
                // earlier requests may enable or disable it.
                program.requestQueue().add([&program, call] { runMenuCommand(program.mainMenu(), call); });
            }},
        {"SelectCatalogByName", {"s name"}, {}, drive([&](const BusCall &call) {
             return window.selectSourceItemByName(call.argument<QString>(0));
         })},
        {"SelectContentItemByName", {"s name"}, {}, drive([&](const BusCall &call) {
             return window.selectContentItemByName(call.argument<QString>(0));
         })},
        {"SelectAllContent", {}, {}, drive([&](const BusCall &) {
             window.selectAllContent();
             return true;
         })},
        {"OpenInSeparateWindow", {"s catalog"}, {}, drive([&](const BusCall &call) {
             return window.openInSeparateWindow(call.argument<QString>(0));
         })},
        {"SelectViewStyle", {"i style"}, {},
            drive([&](const BusCall &call) { return window.selectViewStyle(call.argument<int>(0)); })},
    });
}

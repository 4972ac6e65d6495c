#include "app/appdelegate.h"
#include "app/application.h"
#include "app/main/main.texts.h"
#include "platform/system/memory.h"

#include <QCommandLineParser>

static AppDelegate::Options readCommandLine()
{
    const QCommandLineOption unattended("unattended", Text::HelpOnUnattended());
    QCommandLineParser parser;
    parser.setApplicationDescription(Text::HelpOnProgram());
    parser.addHelpOption();
    parser.addVersionOption();
    parser.addOption(unattended);
    parser.addPositionalArgument("items", Text::HelpOnArguments(), "[items...]");
    parser.process(QCoreApplication::arguments());

    AppDelegate::Options options{.unattended = parser.isSet(unattended)};
    for (const QString &argument : parser.positionalArguments())
        options.addresses << addressOfArgument(argument);
    return options;
}

static bool asksForHelpOrVersion(int argc, char **argv)
{
    const QByteArrayList questions = {"-h", "--help", "--help-all", "-v", "--version"};
    for (int i = 1; i < argc && qstrcmp(argv[i], "--") != 0; ++i) {
        if (questions.contains(argv[i]))
            return true;
    }
    return false;
}

int main(int argc, char **argv)
{
    if (asksForHelpOrVersion(argc, argv)) {
        const QCoreApplication withoutDisplay(argc, argv);
        nameTheProgram();
        readCommandLine(); // prints the answer and ends the process
    }
    platform::prepareToReturnMemory();
    VXApplication application(argc, argv);
    const AppDelegate::Options options = readCommandLine();
    AppDelegate program;
    if (const std::optional<int> status = program.start(options))
        return *status;
    // Only the session manager and fatal errors quit through Qt. The session manager has already let the
    // program ask people.
    application.quitRequested = [&] { program.terminateWithoutAsking(); };
    VXApplication::exec();
    program.terminateWithoutAsking();
}

#include <QApplication>
#include <QMainWindow>
#include <csignal>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    QMainWindow window;
    window.setWindowTitle("Tavrolind");
    window.resize(1280, 800);
    window.show();
    std::signal(SIGTERM, [](int) { QCoreApplication::exit(0); });
    return QApplication::exec();
}

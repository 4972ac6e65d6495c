#include <QApplication>
#include <QMainWindow>

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName("Tavrolind");
    QMainWindow window;
    window.resize(1280, 800);
    window.show();
    return QApplication::exec();
}

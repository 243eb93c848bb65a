#include "PonMainFrm.h"
#include <QApplication>

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    QApplication::setApplicationName("Pontara 10");
    TfrmPontaraMain window;
    window.show();
    return QApplication::exec();
}

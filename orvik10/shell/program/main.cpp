#include "Quillon3D.h"

int main(int argc, char** argv) {
    orvik::Quillon3DApp application(argc, argv);
    application.InitInstance();
    return QApplication::exec();
}

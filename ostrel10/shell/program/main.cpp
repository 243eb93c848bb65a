#include "OstrelApp.h"

int main(int argc, char** argv) {
    return ostrel::COstrelApp(argc, argv).Run();
}

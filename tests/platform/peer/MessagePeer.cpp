#include "Processes.h"
#include "ProgramMessages.h"
#include <QCoreApplication>
#include <QTimer>

// The other program of a test: answers an import with the length of its text, and ends when it is
// asked to close.
int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    ProgramWindow window("Ostrel 10 - [" + std::to_string(ProcessId()) + "]",
                         [](const ProgramMessage& message) {
                             if (message.number != kImportNetworkMessage) return 0;
                             message.Answer(static_cast<int>(message.text.size()));
                             return -5; // comes too late
                         });
    window.onClose = [] { QCoreApplication::quit(); };
    QTimer::singleShot(std::chrono::minutes(4), [] { QCoreApplication::exit(1); });
    return QCoreApplication::exec();
}

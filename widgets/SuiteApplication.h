#pragma once
#include <QApplication>
#include <string>

class IniFile;

enum class DecimalSign { Point, OfTheRegion };
enum class TextStore { WesternLetters, AllLetters }; // code page 1252, or Unicode

// What tells one of the suite's programs from another in the windows that they share.
struct ProgramIdentity {
    std::string name = "Pontara";     // in sentences: "Exit Pontara"
    std::string title = "Pontara 10"; // of message boxes, and the creator of its documents
    std::string settingsFile = "pontara10.ini";  // where its windows keep their places
    std::string icon = "pontara";                // in resources/icons
    DecimalSign decimals = DecimalSign::Point;   // in the numbers that its windows show
    TextStore texts = TextStore::WesternLetters; // what its files hold
};
const ProgramIdentity& ThisProgram(); // the main program's until a SuiteApplication says otherwise
void SetThisProgram(ProgramIdentity program);
IniFile& ProgramSettings();

// The application object of every program with windows: it takes on the system's region and the
// suite's look, and lets no exception pass through the event loop. Commands guard themselves; this
// is the net below them.
class SuiteApplication : public QApplication {
public:
    SuiteApplication(int& argc, char** argv, ProgramIdentity program);
    bool notify(QObject* receiver, QEvent* event) override;
};

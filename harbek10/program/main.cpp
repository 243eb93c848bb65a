#include "Main.h"
#include "Folders.h"
#include "ProgramWindows.h"
#include "Splash.h"
#include "SuiteApplication.h"

int main(int argc, char** argv) {
    using namespace harbek;
    SuiteApplication application(argc, argv,
                                 {"Harbek", "Harbek 10", kSettingsFile, "harbek",
                                  DecimalSign::OfTheRegion, TextStore::AllLetters});
    ProgramWindows windows(nullptr);
    TfrmSplash splash;
    splash.show();
    splash.repaint();

    SqlConnection database;
    std::optional<TdmData> dmData;
    const auto readCatalogue = [&] {
        dmData.emplace(database, Prompts(), OwnCopy(ProgramFolder() / "Catalogue"));
    };
    if (!Perform(readCatalogue)) return 1;
    TfrmMain window(*dmData);
    windows.onSaveAs = [&window] { window.files.document.SaveAs(); };
    windows.onQuit = [&window] { window.close(); };
    windows.SaveWorkBy([&window] { return window.SaveWork(); });
    window.show();
    Perform([&] { window.Start({argv + 1, argv + argc}); });
    splash.raise();
    return QApplication::exec();
}

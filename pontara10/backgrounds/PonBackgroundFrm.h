#pragma once
#include "PonBackObj.h"
#include "Prompts.h"
#include "SuiteDialog.h"

class QLabel;
class QLineEdit;
class QTableWidget;
class QTabWidget;
class TSNetwork;

// "Select Backgrounds": the drawings, pictures and regions of map tiles under a network. It edits
// the network in place; Cancel brings back the list of files, the close box keeps everything.
//   PonBackgroundFrm.cpp          the window and its files
//   PonBackgroundFrm_Regions.cpp  the regions
class TBackgroundWnd : public SuiteDialog {
public:
    TBackgroundWnd(QWidget* owner, TSNetwork& aNet);
    ~TBackgroundWnd() override;

    bool Show(); // true after OK
    void AddBackgroundFile(const std::filesystem::path& fileName);

    QTableWidget *const mBackFilesGrid, *const mBingRegionGrid;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void SetStatus(const std::string& text);
    void RefreshBingTiles();
    static QTableWidget* NewGrid(const QStringList& headers);
    static void SetTexts(QTableWidget& grid, int row, const std::vector<std::string>& texts);
    void SetCheckBox(QTableWidget& grid, int row, int column, bool checked,
                     std::function<void()> toggle);
    static bool Confirmed(const std::string& question, MessageType type = mtConfirmation);

    QWidget* BuildFilesPage();
    void FillBackFilesGrid();
    void AddFileRow(int id, const TBackObj& object, std::function<void()> remove);
    void FindFile(int index);
    void ChangeFiles(const std::function<void()>& change);
    // until it says no
    void ForChosenFiles(FilePrompt prompt,
                        const std::function<bool(const std::filesystem::path&)>& work);
    int IdInRow(int row) const; // in the list; below 0 for a file that is not found
    TBackObj& ObjectInRow(int row) const;
    void ChooseColour(int row);
    void RegisterPicture(int row, int column);
    void HideAllFiles(bool hide);
    void RemoveAllFiles();
    void btnConvertClick();

    QWidget* BuildRegionsPage();
    void FillBingRegionGrid();
    void ChangeRegions(const std::function<void()>& change);
    int CurrentSlot() const; // -1 for none
    void ShowRegionName();
    void StoreRegionName();
    void GetMapButtonClick();
    void btnClearClick();

    TSNetwork& mBackgroundWndNet;
    SIM_BackObjList& objects;
    bool bCancelled = false;
    QTabWidget* pgcGridPage;
    QLineEdit *scale, *edName;
    QLabel* stbBackObj;
};

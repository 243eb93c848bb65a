#include "PonBackgroundFrm.h"
#include "ActivityLog.h"
#include "BackgroundPlacing.h"
#include "CommonExceptionsUnit.h"
#include "DrawnNetwork.h"
#include "FileNames.h"
#include "Geography.h"
#include "IniFile.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "PictureJobs.h"
#include "PonBingInteractionFrm.h"
#include "PonBitmapFrm.h"
#include "PonColorSelFrm.h"
#include "PonDXFUnit.h"
#include "PonNetworkSUnit.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QtWidgets>

namespace fs = std::filesystem;

namespace {

enum FileColumn {
    kFirstPlaceColumn = 2,
    kLastPlaceColumn = 7,
    kColourColumn,
    kHideColumn,
    kRemoveColumn
};
constexpr const char* kKindNames[] = {"DXF", "SHP", "Bitmap"}; // as eBackType
constexpr uint64_t kLargestFile = 250'000'000;
constexpr Colour kNoColourGrey = 0xA0A0A0;

std::string Extension(const fs::path& file) {
    return LowerCase(file.extension().string());
}

// What the network's file keeps of its map tiles.
std::string TileSettings(const TCNetwork& net) {
    std::string bytes(reinterpret_cast<const char*>(&net.BingRegions), sizeof net.BingRegions);
    return bytes.append(reinterpret_cast<const char*>(&net.saveBingAnchorLatLon),
                        sizeof net.saveBingAnchorLatLon);
}

} // namespace

// ---- the window ----

TBackgroundWnd::TBackgroundWnd(QWidget* owner, TSNetwork& aNet)
    : SuiteDialog(owner, "Select Backgrounds"),
      mBackFilesGrid(NewGrid(
          {"Filename", "Type", "X", "Y", "X2", "Y2", "X Sc", "Y Sc", "Color", "Hide", "Remove"})),
      mBingRegionGrid(NewGrid({"Region Name", "Pt 1 Lat", "Pt 1 Lon", "Pt 2 Lat", "Pt 2 Lon",
                               "Hide", "Refresh", "Remove"})),
      mBackgroundWndNet(aNet), objects(aNet.mNetBackObjList), pgcGridPage(new QTabWidget),
      stbBackObj(new QLabel) {
    pgcGridPage->addTab(BuildFilesPage(), "Background File List");
    pgcGridPage->addTab(BuildRegionsPage(), "Bing Region List");
    connect(pgcGridPage, &QTabWidget::currentChanged, stbBackObj, &QLabel::clear);
    stbBackObj->setTextFormat(Qt::PlainText);
    stbBackObj->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* closing = new QHBoxLayout;
    closing->addWidget(stbBackObj, 1);
    closing->addWidget(OkCancelButtons("OK", "Cancel"));
    connect(cancelButton, &QPushButton::clicked, this, [this] { bCancelled = true; });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(pgcGridPage);
    rows->addLayout(closing);
    resize(1080, 460);
}

TBackgroundWnd::~TBackgroundWnd() {
    qApp->disconnect(this); // the focus moves while the window goes
}

bool TBackgroundWnd::Show() {
    TSNetwork& net = mBackgroundWndNet;
    net.Autosave();
    NetTrans edit(net);
    SIM_BackObjList before;
    before.Assign(objects);
    const std::string tilesBefore = TileSettings(net);
    IniFile settings = net.CreateNetIniFileObject();
    objects.WriteToSTX(settings, "backtemp:");
    FillBackFilesGrid();
    FillBingRegionGrid();

    const bool accepted = exec() == Accepted;
    if (bCancelled) objects.Assign(before);
    const bool changed = objects.IsChanged(before) || TileSettings(net) != tilesBefore;
    SetStatus("Reviewing all Bing images and user background images.");
    RefreshBingTiles();
    if (changed) net.AddToNetworkCurChanges(NET_CHANGED_ATTACHED_DXF);
    edit.end();
    return accepted;
}

void TBackgroundWnd::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (event->key() == Qt::Key_Escape)
        cancelButton->click();
    else if (enter && edName->hasFocus())
        focusNextChild();
    else
        SuiteDialog::keyPressEvent(event);
}

void TBackgroundWnd::SetStatus(const std::string& text) {
    stbBackObj->setText(ShownText(text));
}

bool TBackgroundWnd::Confirmed(const std::string& question, MessageType type) {
    return Prompts().Message({question, type, mbYes | mbNo}) == mrYes;
}

void TBackgroundWnd::RefreshBingTiles() {
    RemoveTileObjects(mBackgroundWndNet);
    TfrmBing(isVisible() ? this : parentWidget(), mBackgroundWndNet).DownloadAllRegions();
}

// ---- both grids ----

QTableWidget* TBackgroundWnd::NewGrid(const QStringList& headers) {
    auto* grid = new QTableWidget(0, static_cast<int>(headers.size()));
    grid->setHorizontalHeaderLabels(headers);
    grid->horizontalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    grid->horizontalHeader()->setMinimumSectionSize(58);
    grid->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    grid->verticalHeader()->hide();
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setSelectionMode(QAbstractItemView::SingleSelection);
    grid->setTabKeyNavigation(false);
    return grid;
}

void TBackgroundWnd::SetTexts(QTableWidget& grid, int row, const std::vector<std::string>& texts) {
    grid.setRowCount(row + 1);
    for (int column = 0; column < std::ssize(texts); ++column) {
        auto* cell = new QTableWidgetItem(ShownText(texts[column]));
        if (column > 0) cell->setTextAlignment(Qt::AlignCenter);
        grid.setItem(row, column, cell);
    }
}

void TBackgroundWnd::SetCheckBox(QTableWidget& grid, int row, int column, bool checked,
                                 std::function<void()> toggle) {
    auto* box = new QCheckBox;
    box->setChecked(checked);
    box->setToolTip("Keep it, but don't draw it");
    connect(box, &QCheckBox::clicked, this, [toggle] { Guarded(toggle); });
    auto* cell = new QWidget;
    auto* middle = new QHBoxLayout(cell);
    middle->setContentsMargins({});
    middle->addWidget(box, 0, Qt::AlignCenter);
    grid.setCellWidget(row, column, cell);
}

// ---- files ----

QWidget* TBackgroundWnd::BuildFilesPage() {
    const auto add = [this] {
        ForChosenFiles({.caption = "Select Graphics File For Background",
                        .name = mBackgroundWndNet.BitmapFilename(),
                        .filters = {{"DXF, GIS, Bitmap, or JPEG File",
                                     {"*.dxf", "*.bmp", "*.jpg", "*.jpeg", "*.png", "*.shp"}}}},
                       [this](const fs::path& file) { return AddBackgroundFile(file), true; });
    };
    const auto compress = [this] {
        ForChosenFiles({.caption = "Select JPEG Files to compress",
                        .filters = {{"JPEG File", {"*.jpg", "*.jpeg"}}}},
                       [](const fs::path& file) { return CompressJpeg(file), true; });
    };
    scale = new QLineEdit("0");
    KeepNumberIn(*scale, 9);
    scale->setToolTip("Units (ft or m) per pixel, zero for default");
    scale->setFixedWidth(60);
    auto* sid = new QGroupBox("Convert SID Files");
    auto* sidRow = new QHBoxLayout(sid);
    sidRow->addWidget(scale);
    sidRow->addWidget(CommandButton("Convert", "Make JPEG files with world files of them",
                                    [this] { btnConvertClick(); }));

    auto* buttons = new QVBoxLayout;
    buttons->addWidget(
        CommandButton("Add Image File(s)", "A drawing, a shapefile or an aerial picture", add));
    buttons->addWidget(
        CommandButton("Show All", "Draw all files", [this] { HideAllFiles(false); }));
    buttons->addWidget(
        CommandButton("Hide All", "Draw none of the files", [this] { HideAllFiles(true); }));
    buttons->addWidget(
        CommandButton("Remove All", "Take all files off the list", [this] { RemoveAllFiles(); }));
    buttons->addStretch();
    buttons->addWidget(CommandButton(
        "Compress JPEG Files", "Replace pictures by smaller ones of lower quality", compress));
    buttons->addWidget(sid);

    connect(mBackFilesGrid, &QTableWidget::cellClicked, this, [this](int row, int column) {
        SetStatus("File Name : " + FromDisplay(ObjectInRow(row).mBackObjFilename.string()));
        if (column == kColourColumn) Guarded([&] { ChooseColour(row); });
    });
    connect(mBackFilesGrid, &QTableWidget::cellDoubleClicked, this,
            [this](int row, int column) { Guarded([&] { RegisterPicture(row, column); }); });
    auto* page = new QWidget;
    auto* sides = new QHBoxLayout(page);
    sides->addWidget(mBackFilesGrid, 1);
    sides->addLayout(buttons);
    return page;
}

void TBackgroundWnd::FillBackFilesGrid() {
    mBackFilesGrid->setRowCount(0);
    for (int id = 0; id < objects.Count(); ++id) {
        if (objects.GetBackObj(id).IsBing()) continue;
        AddFileRow(id, objects.GetBackObj(id), [this, id] { objects.Remove(id); });
        SetCheckBox(*mBackFilesGrid, mBackFilesGrid->rowCount() - 1, kHideColumn,
                    objects.GetBackObj(id).mBackObjHide, [this, id] {
                        ChangeFiles([&] { objects.GetBackObj(id).mBackObjHide ^= true; });
                    });
    }
    for (int index = 0; index < std::ssize(objects.away); ++index) {
        if (objects.away[index].IsBing()) continue;
        AddFileRow(-1 - index, objects.away[index],
                   [this, index] { objects.away.erase(objects.away.begin() + index); });
        const int row = mBackFilesGrid->rowCount() - 1;
        QTableWidgetItem* name = mBackFilesGrid->item(row, 0);
        name->setText(name->text() + " (not found)");
        mBackFilesGrid->setCellWidget(row, kHideColumn,
                                      CommandButton("Find", "Tell where the file is now",
                                                    [this, index] { FindFile(index); }));
    }
    SetStatus("");
}

void TBackgroundWnd::AddFileRow(int id, const TBackObj& object, std::function<void()> remove) {
    const double unit = mBackgroundWndNet.mIsMetric ? 10 : 1;
    const auto length = [unit](double value, int decimals = 0) {
        return FloatToStrFixed(decimals, value / unit);
    };
    const std::string file = FromDisplay(object.mBackObjFilename.string());
    const int row = mBackFilesGrid->rowCount();
    SetTexts(*mBackFilesGrid, row,
             {file.substr(file.find_last_of("/\\") + 1), kKindNames[object.mBackObjType],
              length(object.mBackObjLeft), length(object.mBackObjTop), length(object.mBackObjRight),
              length(object.mBackObjBottom), length(object.mFeetPerPixelX, 4),
              length(object.mFeetPerPixelY, 4), ""});
    mBackFilesGrid->item(row, 0)->setData(Qt::UserRole, id);
    QTableWidgetItem* swatch = mBackFilesGrid->item(row, kColourColumn);
    swatch->setBackground(QPainterDevice::ToColor(
        object.mBackObjType == btSHP ? object.mBackObjColor : kNoColourGrey));
    swatch->setFlags(Qt::ItemIsEnabled);
    mBackFilesGrid->setCellWidget(row, kRemoveColumn,
                                  CommandButton("Remove", "Take it off the list; the file stays",
                                                [this, remove] { ChangeFiles(remove); }));
}

void TBackgroundWnd::FindFile(int index) {
    TBackObj found = objects.away[index];
    FilePrompt prompt{.caption = "Find " + FromDisplay(found.mBackObjFilename.string()),
                      .folder = mBackgroundWndNet.NetworkFileName.parent_path(),
                      .filters = {{kKindNames[found.mBackObjType],
                                   {"*" + found.mBackObjFilename.extension().string()}}}};
    const std::vector<fs::path> files = Prompts().OpenFiles(prompt);
    if (files.empty()) return;
    found.mBackObjFilename = files.front();
    ChangeFiles([&] {
        objects.GetOrAddBackObj(found.mBackObjFilename) = found;
        objects.away.erase(objects.away.begin() + index);
    });
}

int TBackgroundWnd::IdInRow(int row) const {
    return mBackFilesGrid->item(row, 0)->data(Qt::UserRole).toInt();
}

TBackObj& TBackgroundWnd::ObjectInRow(int row) const {
    const int id = IdInRow(row);
    return id < 0 ? objects.away.at(-1 - id) : objects.GetBackObj(id);
}

void TBackgroundWnd::ChangeFiles(const std::function<void()>& change) {
    change();
    RefreshBingTiles();
    FillBackFilesGrid();
}

// The lists take no input meanwhile; Cancel ends the work.
void TBackgroundWnd::ForChosenFiles(FilePrompt prompt,
                                    const std::function<bool(const fs::path&)>& work) {
    prompt.folder = mBackgroundWndNet.NetworkFileName.parent_path();
    prompt.several = true;
    const std::vector<fs::path> files = Prompts().OpenFiles(prompt);
    const auto takeInput = [this](bool on) {
        pgcGridPage->setEnabled(on);
        okButton->setEnabled(on);
        SetStatus("");
    };
    takeInput(false);
    const QScopeGuard afterwards([&] {
        takeInput(true);
        okButton->setFocus(); // it had fled to Cancel, where Enter would throw the new files away
    });
    for (std::size_t i = 0; i < files.size(); ++i) {
        SetStatus("Processing file " + std::to_string(i + 1) + " of " +
                  std::to_string(files.size()));
        QApplication::processEvents();
        if (bCancelled || !work(files[i])) return;
    }
}

void TBackgroundWnd::AddBackgroundFile(const fs::path& fileName) {
    TSNetwork& net = mBackgroundWndNet;
    const std::string name = FromDisplay(fileName.string());
    const uint64_t size = GetFileSize64(fileName);
    if (size > kLargestFile)
        return AddToActivityLog("Back", "File size is more than 250 MB, skipped: " + name);
    if (size == 0)
        return AddToActivityLog("Back", "File is empty or does not exist, skipped: " + name);

    if (Extension(fileName) == ".shp" && SIM_BackScene::IsInDegrees(fileName)) {
        Prompts().Message(
            {"File '" + name + "' can't lie under the streets.\n" + CoordinateCheck::kInDegrees,
             mtWarning});
        return;
    }

    TBackObj added; // the list changes only when it is accepted
    added.mBackObjFilename = fileName;
    if (const std::string extension = Extension(fileName);
        extension == ".dxf" || extension == ".shp") {
        const WaitCursor wait;
        extension == ".dxf" ? added.ReadBackObjFromDXF(net.mIsMetric)
                            : added.ReadBackObjFromSHP(net.mIsMetric);
    } else {
        const MapSettings& settings = net.Drawn().AsLastDrawn().settings;
        const GeoReference reference{settings.anchorLatLon, settings.anchorPoint,
                                     net.mIsMetric != 0};
        if (!GetBackObjBitmapLocation(added, reference) && !TBitmapScale(this, net).Show(added))
            return;
    }
    ChangeFiles([&] { objects.GetOrAddBackObj(fileName) = added; });
}

void TBackgroundWnd::ChooseColour(int row) {
    TBackObj& object = ObjectInRow(row);
    if (object.mBackObjType != btSHP) return;
    Colour colour = object.mBackObjColor;
    TColorSel picker(this);
    picker.SetGridOrdering(go25x48);
    QRect cell = mBackFilesGrid->visualItemRect(mBackFilesGrid->item(row, kColourColumn));
    cell.moveTo(mBackFilesGrid->viewport()->mapToGlobal(cell.topLeft()));
    const bool fitsRight = cell.right() + picker.width() <= screen()->geometry().right();
    if (picker.Show2(colour, go25x48,
                     {fitsRight ? cell.right() : cell.left() - picker.width(),
                      cell.top() - picker.height() / 2}))
        ChangeFiles([&] { object.SetColor(colour); });
}

void TBackgroundWnd::RegisterPicture(int row, int column) {
    TBackObj& object = ObjectInRow(row);
    if (IdInRow(row) < 0) return;
    if (object.mBackObjType == btJPEG && column >= kFirstPlaceColumn && column <= kLastPlaceColumn)
        ChangeFiles([&] { TBitmapScale(this, mBackgroundWndNet).Show(object); });
}

void TBackgroundWnd::HideAllFiles(bool hide) {
    ChangeFiles([&] {
        for (int i = 0; i < objects.Count(); ++i) objects.GetBackObj(i).mBackObjHide = hide;
    });
}

void TBackgroundWnd::RemoveAllFiles() {
    if (Confirmed("Removing all user images from map. Are you sure?"))
        ChangeFiles([this] { objects.Clear(); });
}

void TBackgroundWnd::btnConvertClick() {
    const double unitsPerPixel = StrToFloatLoose(StoredText(scale->text()));
    ForChosenFiles({.caption = "Select SID Files For Conversion to JPEG",
                    .filters = {{"SID File", {"*.sid"}}}},
                   [&](const fs::path& file) {
                       return Extension(file) != ".sid" ||
                              ConvertSidFile(file, unitsPerPixel, bCancelled);
                   });
}

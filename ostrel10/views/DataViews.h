#pragma once
#include "BoundPage.h"

class QHBoxLayout;
class QLineEdit;

// The pages of the summary on which an intersection's data are entered.
namespace ostrel {

class SiteInfoView : public DocView {
public:
    explicit SiteInfoView(COstrelDoc& document, QWidget* parent = nullptr);
    void OnUpdate(IDocView*, int hint) override { viewer->Refresh(hint); }
    void OnFilePrint() override { document.Frame().PrintReport("SiteInfo"); }
    BoundPage& Page() { return *viewer; }

private:
    BoundPage* viewer;
};

// A day of counts of one kind on all eight approaches, below a title.
class CountsView : public DocView {
public:
    void OnUpdate(IDocView*, int hint) override;
    void OnFilePrint() override { document.Frame().PrintReport(report); }
    CGridCtrl& Grid() { return *control; }

protected:
    CountsView(COstrelDoc& document, QWidget* parent, const QString& title, CountKind kind,
               const char* report);
    void AddNumber(const QString& label, IntProperty StudentInfo::*property);
    void showEvent(QShowEvent*) override;

    CGridCtrl* control;
    TimeGrid grid;
    QHBoxLayout* band;
    const char* report;

private:
    QLineEdit* number = nullptr;
    IntProperty StudentInfo::*numberProperty = nullptr;
    bool scrollWhenShown = false;
};

class VehVolumesView : public CountsView {
public:
    explicit VehVolumesView(COstrelDoc& document, QWidget* parent = nullptr);
};

class PedVolumesView : public CountsView {
public:
    explicit PedVolumesView(COstrelDoc& document, QWidget* parent = nullptr);
};

class GapsView : public CountsView {
public:
    explicit GapsView(COstrelDoc& document, QWidget* parent = nullptr);
};

class DelaysView : public CountsView {
public:
    explicit DelaysView(COstrelDoc& document, QWidget* parent = nullptr)
        : CountsView(document, parent, "Delays (minutes per vehicle)", CountKind::Delays,
                     "Delays") {}
};

class BicycleVolumesView : public CountsView {
public:
    explicit BicycleVolumesView(COstrelDoc& document, QWidget* parent = nullptr)
        : CountsView(document, parent, "Bicycle Volumes", CountKind::Bicycles, "BicycleVolumes") {}
};

} // namespace ostrel

#pragma once
#include "ActivityLog.h"
#include "CommonExceptionsUnit.h"
#include "HcmEditions.h"
#include "ModeTabs.h"
#include "PonNetworkSUnit.h"
#include "PonPropForm.h"
#include <QTimer>

// The sheets of the Highway Capacity Manual are templates over an edition. A kind of window is
// named by that of HCM 2010.

template <class E> constexpr eChildWindow KindIn(eChildWindow of2010) {
    return static_cast<eChildWindow>(of2010 + E::kindOffset);
}
template <class E> std::string ClassIn(const char* name) { // "THCM6thPedForm"
    return "T" + std::string(E::fields.key) + name;
}
template <class E> std::string TitleIn(const char* subject) { // "HCM 6th CROSSWALK"
    return std::string(E::shortName) + " " + subject;
}

// by its control; the map where there is none
eChildWindow AutoSheetOf(const TCNode& node, bool of6th);

// A window leaves for another once the refresh that found the reason is over, unless the user has
// gone elsewhere first.
class Departure {
public:
    Departure(IMainWindow& main, std::function<eChildWindow()> ownKind);
    void For(eChildWindow kind);
    void Cancel() { timer.stop(); }
    bool IsDue() const { return timer.isActive(); }

private:
    QTimer timer;
    eChildWindow successor = cwMap;
};

std::vector<TColInfo> LegColumns(const TCNode& node); // one for each leg, headed by its name

// A sheet of an intersection that analyses it once at every refill, before its rows and those of
// its inner sheets are filled. When the node's control is not this sheet's any more, the sheet that
// fits takes over. When the analysis refuses, a sheet in which that can be mended says why and has
// no results; in place of others comes the map.
template <class E, class Base = TPropForm> class HcmSheet : public Base {
public:
    using Base::Base;

    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override {
        departure.Cancel();
        if (modeTabs) modeTabs->setVisible(approach <= 0); // beside the map there is no room
        return Base::SetNodeApproachNetwork(node, approach, network);
    }

    void UpdateData() override {
        TCNode* node = this->Node();
        if (!node || departure.IsDue()) return;
        if (AutoSheetOf(*node, false) != AutoKind())
            return departure.For(AutoSheetOf(*node, E::is6th));
        if (!AnalyseOrLeave(*node)) return;
        this->mPropFormError.clear();
        Base::UpdateData();
        this->mPropFormError = this->mRefusal;
        if (!this->mRefusal.empty()) this->Main.DoSetStatus(this->mRefusal, clRed);
    }

    // An approach's columns may have no movements by which to find them again.
    void SetActiveCellToCurrent() override {
        const TPropSheet& grid = *this->mPropSheet;
        const int col = grid.Col();
        if (col < 1 ||
            this->Main.DoGetCurrentCell() !=
                TGridCell{grid.GetColApproachId(col), grid.GetColDirection(col), grid.Row()})
            Base::SetActiveCellToCurrent();
    }

protected:
    // of HCM 2010, for the control that this sheet is for
    virtual eChildWindow AutoKind() const = 0;
    virtual std::string Analyse(TCNode& node) = 0; // answers why it refuses
    virtual bool CanMendRefusals() const { return false; }
    virtual const char* LogType() const { return E::shortName; } // of refusals

    void AddModeTabs(const std::vector<ModeTabs::Mode>& modes, eChildWindow own) {
        modeTabs = new ModeTabs(this->Main, *this->Panel1, modes, own);
    }

    void ShowTabsWithoutApproachButtons() { // of a sheet that always shows all legs
        const bool wholeNode = this->Node() && this->mPropFormApproachId <= 0;
        modeTabs->HideApproachButtons(wholeNode ? static_cast<int>(LegColumns(*this->Node()).size())
                                                : 0);
        modeTabs->show();
    }

    ModeTabs* modeTabs = nullptr;

private:
    bool AnalyseOrLeave(TCNode& node) try {
        this->mPropFormNetwork->CalcNatCycs(node.mNodeId);
        this->mPropFormNetwork->CalcNetMOEs(node.mNodeId);
        this->mRefusal = Analyse(node);
        if (this->mRefusal.empty() || CanMendRefusals()) return true;
        AddToActivityLog(LogType(), this->mRefusal);
        departure.For(cwMap);
        return false;
    } catch (std::exception& error) {
        departure.For(cwMap);
        RaisePreparedException(error, this->ClassName() + ".UpdateData");
    }

    Departure departure{this->Main, [this] { return this->PropFormType(); }};
};

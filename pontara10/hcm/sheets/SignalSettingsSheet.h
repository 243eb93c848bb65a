#pragma once
#include "HcmSheetBase.h"
#include "SignalGridSheet.h"

class SignalValues;
class TSSignal;

// Answers why a signal's analysis is refused; a failure is a refusal too. The one in front has been
// read and its question answered, so that the user is not asked again with each edit.
std::string AnalyseForSheet(const std::string& refusalInFront,
                            const std::function<std::string(bool asksUser)>& analyse);

// The inputs of a signal's analysis by movement, with its results below them.
template <class E> class SignalSettingsSheet : public HcmSheet<E, SignalGridSheet> {
public:
    explicit SignalSettingsSheet(IMainWindow& main);
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010AutoForm); }
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override {
        refusalInFront.clear(); // whoever comes anew is asked anew
        return HcmSheet<E, SignalGridSheet>::SetNodeApproachNetwork(node, approach, network);
    }

protected:
    eChildWindow AutoKind() const override { return cwHCM2010AutoForm; }
    std::string Analyse(TCNode& node) override;
    bool CanMendRefusals() const override { return true; }
    SheetRows Rows() const override;
    void Filled() override;
    bool AllowsEdit(int row) override;

private:
    std::string refusalInFront;
};

using THCM2010Form = SignalSettingsSheet<Hcm2010>;
using THCM6thForm = SignalSettingsSheet<Hcm6th>;

// The warnings of the status bar, with capacity as this analysis found it.
void UpdateShowCaptions(IMainWindow& main, TSSignal& signal, const SignalValues& results);

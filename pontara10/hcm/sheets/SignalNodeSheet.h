#pragma once
#include "HcmSheetBase.h"
#include "NodeSheet.h"

// A signal as a whole: its control and cycle, the three results of its analysis, and the network's
// parameters of the method.
template <class E> class SignalNodeSheet : public NodeSheet {
public:
    explicit SignalNodeSheet(IMainWindow& main)
        : NodeSheet(main, ClassIn<E>("NodeForm"), TitleIn<E>("INTERSECTION")) {}
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010NodeForm); }

    // In a window that is no sheet, which has analysed the node whenever it refills this one. The
    // rows line up with its grid's.
    void EmbedInView(int headerHeight);
    // of that analysis; empty: none
    void SetRefusal(const std::string& why) { mPropFormError = mRefusal = why; }

protected:
    void Calculate() override;
    SheetRows Rows() const override;
    void Filled() override;
    void DataChanged(int col, int row, int value, const std::string& text) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    SheetRows ControlRows() const;
    SheetRows ResultRows() const;

    bool inView = false;
    bool analysed = false;
    mutable std::vector<std::string> refusals; // shown when the edit's transaction has ended
};

using THCM2010NodeForm = SignalNodeSheet<Hcm2010>;
using THCM6thNodeForm = SignalNodeSheet<Hcm6th>;

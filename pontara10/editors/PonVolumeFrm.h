#pragma once
#include "PonPropForm.h"

class TCApproach;

// Traffic volumes of an intersection's movements and what adjusts them.
class TVolumeWnd : public TPropForm {
public:
    explicit TVolumeWnd(IMainWindow& main);
    eChildWindow PropFormType() const override { return cwVolume; }
    void UpdateData() override;

    // The origin-destination volumes of a link; whoever has that dialog installs it.
    inline static std::function<void(TVolumeWnd& owner, TSNetwork& network, int node, int approach)> OpenLinkVolumes;

protected:
    void DataChanged(int col, int row, int value, const std::string& text) override;

private:
    void FillCounts(int col, const TCLaneGroup& group, int movement);
    void FillLink(int col, const TCNode& node, const TCApproach& approach, bool main);
};

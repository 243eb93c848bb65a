#pragma once

class TfrmPontaraMain;

// What the ribbon's map commands do beyond a call of the map window.
void TransformMap(TfrmPontaraMain& main);
void DeleteSelected(TfrmPontaraMain& main);
void SelectIntersection(TfrmPontaraMain& main);
void SelectBackground(TfrmPontaraMain& main);

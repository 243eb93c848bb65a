#include "CodePageText.h"
#include "PonDXFColors.h"
#include "PonDXFFileUnit.h"
#include "PonDXFUnit.h"

namespace {

// A point as the groups 10 + i, 20 + i and 30 + i.
void WritePoint(DDXFFile& dfile, const SIM_BackScene& img, const PointInfo& point, int i = 0) {
    dfile.WriteGroup(10 + i, double(point.x) / img.GetPrecMult());
    dfile.WriteGroup(20 + i, double(point.y) / img.GetPrecMult());
    dfile.WriteGroup(30 + i, 0);
}
void WriteLength(DDXFFile& dfile, const SIM_BackScene& img, int nGroup, int length) {
    dfile.WriteGroup(nGroup, double(length) / img.GetPrecMult());
}

void WriteList(DDXFFile& dfile, SIM_BackScene& img, const SIM_List& items) {
    for (const SIM_SceneListItem& item : Each<SIM_SceneListItem>(items)) item.DXFWrite(img, dfile);
}

int Count(const SIM_List& items) {
    int count = 0;
    for (const SIM_ListItem* item = items.mFirstListItem; item; item = item->pNext) ++count;
    return count;
}

// Other programs read 256 as "the layer's colour", so that entry gives way to its neighbour.
int ColourIndex(Colour colour) {
    const int index = RGBToDXFColor(colour);
    return index == 256 ? 255 : index;
}

// Degrees counter-clockwise from east, 0 to 360
double DirectionFrom(const PointInfo& centre, const PointInfo& point) {
    const double degrees = 90 - LineAngle(LineBetween(centre, point)) * 180 / std::numbers::pi;
    return degrees < 0 ? degrees + 360 : degrees;
}

} // namespace

int SIM_BackScene::DXFOut(const std::filesystem::path& szFile, int a_nPrec) {
    DDXFFile dfile;
    if (dfile.OpenWrite(szFile) != 0) return -1;
    SetPrec(a_nPrec);
    const auto section = [&](const char* name) {
        dfile.WriteGroup(0, "SECTION");
        dfile.WriteGroup(2, name);
    };
    section("HEADER");
    dfile.WriteGroup(9, "$ACADVER");
    dfile.WriteGroup(1, "AC1009");
    dfile.WriteGroup(0, "ENDSEC");

    section("TABLES");
    WriteTable(dfile, "LAYER", mSceneLayerList);
    WriteTable(dfile, "STYLE", mSceneTextStylesList);
    dfile.WriteGroup(0, "ENDSEC");

    section("BLOCKS");
    SetPrec(0); // as they are read
    WriteList(dfile, *this, mSceneBlocksList);
    SetPrec(a_nPrec);
    dfile.WriteGroup(0, "ENDSEC");

    section("ENTITIES");
    WriteList(dfile, *this, mSceneItemsList);
    dfile.WriteGroup(0, "ENDSEC");
    dfile.WriteGroup(0, "EOF");
    return dfile.Close() ? 0 : -1;
}

void SIM_BackScene::WriteTable(DDXFFile& dfile, std::string_view name, const SIM_List& entries) {
    if (!entries.mFirstListItem) return;
    dfile.WriteGroup(0, "TABLE");
    dfile.WriteGroup(2, name);
    dfile.WriteGroup(70, Count(entries));
    WriteList(dfile, *this, entries);
    dfile.WriteGroup(0, "ENDTAB");
}

void SIM_SceneListItem::DXFWriteClassLayCol(DDXFFile& dfile) const {
    dfile.WriteGroup(0, GetClass());
    dfile.WriteGroup(8, pLayer ? pLayer->GetName() : "0");
    if (mEntityColor >= 0) dfile.WriteGroup(62, ColourIndex(mEntityColor));
}

// A layer that is switched off has a negative colour.
bool DLayer::DXFWrite(SIM_BackScene&, DDXFFile& dfile) const {
    const int index = GetColor() >= 0 ? ColourIndex(GetColor()) : 7;
    dfile.WriteGroup(0, "LAYER");
    dfile.WriteGroup(2, GetName());
    dfile.WriteGroup(70, bFrozen ? 1 : 0);
    dfile.WriteGroup(62, IsVisible() ? index : -std::max(index, 1));
    dfile.WriteGroup(6, "CONTINUOUS");
    return true;
}

bool DTextStyle::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    const bool plain = SameText(strFont.view(), "arial");
    dfile.WriteGroup(0, "STYLE");
    dfile.WriteGroup(2, GetName());
    dfile.WriteGroup(70, 0);
    WriteLength(dfile, img, 40, nSize);
    dfile.WriteGroup(41, 1);
    dfile.WriteGroup(50, bItal ? 10 : 0);
    dfile.WriteGroup(71, 0);
    nSize ? WriteLength(dfile, img, 42, nSize) : dfile.WriteGroup(42, 10);
    if (plain)
        dfile.WriteGroup(3, bBold ? "romand" : "romans");
    else
        dfile.WriteGroup(3, bBold ? "romant" : "romanc");
    dfile.WriteGroup(4, "");
    return true;
}

bool DLine::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    WritePoint(dfile, img, pts[0]);
    WritePoint(dfile, img, pts[1], 1);
    return true;
}

bool DCircle::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    WritePoint(dfile, img, ptCenter);
    WriteLength(dfile, img, 40, nRadius);
    return true;
}

bool DArc::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DCircle::DXFWrite(img, dfile);
    dfile.WriteGroup(50, DirectionFrom(ptCenter, pts[0]));
    dfile.WriteGroup(51, DirectionFrom(ptCenter, pts[1]));
    return true;
}

bool DBezier::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    for (int i = 0; i < std::ssize(pts); ++i) WritePoint(dfile, img, pts[i], i);
    WriteLength(dfile, img, 40, nWidth);
    return true;
}

bool DSolid::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    for (int i = 0; i < std::ssize(ptVerts); ++i) WritePoint(dfile, img, ptVerts[i], i);
    return true;
}

void DText::DXFWriteStart(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    WritePoint(dfile, img, ptStart);
    dfile.WriteGroup(40, (exactHeight > 0 ? exactHeight : nHeight) / img.GetPrecMult());
    dfile.WriteGroup(1, strText.view());
}

void DText::DXFWriteAlignment(SIM_BackScene& img, DDXFFile& dfile, int verticalGroup) const {
    dfile.WriteGroup(72, nAlign % 16);
    dfile.WriteGroup(verticalGroup, nAlign / 16);
    if (nAlign > 0)
        WritePoint(dfile, img, {ptStart.x, AddChk(ptStart.y, HeightBelowMiddle()), 0}, 1);
}

bool DText::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteStart(img, dfile);
    dfile.WriteGroup(50, nAngle);
    dfile.WriteGroup(7, pStyle ? pStyle->GetName() : "STANDARD");
    DXFWriteAlignment(img, dfile, 73);
    return true;
}

bool DAttrib::WriteAttribute(SIM_BackScene& img, DDXFFile& dfile, bool withPrompt) const {
    DXFWriteStart(img, dfile);
    if (withPrompt) dfile.WriteGroup(3, GetTag());
    dfile.WriteGroup(2, GetTag());
    dfile.WriteGroup(50, nAngle);
    dfile.WriteGroup(7, pStyle ? pStyle->GetName() : "STANDARD");
    dfile.WriteGroup(70, bInvis ? 1 : 0);
    DXFWriteAlignment(img, dfile, 74);
    return true;
}

bool DAttrib::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    return WriteAttribute(img, dfile, false);
}

bool DAttdef::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    return WriteAttribute(img, dfile, true);
}

bool DVertex::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    WritePoint(dfile, img, ptVert);
    if (nWidth > 0) {
        WriteLength(dfile, img, 40, nWidth);
        WriteLength(dfile, img, 41, nWidth);
    }
    if (nBulge10000) dfile.WriteGroup(42, nBulge10000 / 10000.0);
    return true;
}

bool DPolyline::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    dfile.WriteGroup(66, 1);
    WritePoint(dfile, img, {});
    if (nDefaultWidth > 0) {
        WriteLength(dfile, img, 40, nDefaultWidth);
        WriteLength(dfile, img, 41, nDefaultWidth);
    }
    if (bClosed) dfile.WriteGroup(70, 1);
    WriteList(dfile, img, vertList);
    dfile.WriteGroup(0, "SEQEND");
    return true;
}

bool DBlock::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    DXFWriteClassLayCol(dfile);
    dfile.WriteGroup(2, GetName());
    dfile.WriteGroup(70, entList.mFirstListItem ? 2 : 0);
    WritePoint(dfile, img, {});
    WriteList(dfile, img, entList);
    dfile.WriteGroup(0, "ENDBLK");
    return true;
}

bool DInsert::DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const {
    const double scale = nScale100 / (img.GetPrecMult() * 100.0);
    DXFWriteClassLayCol(dfile);
    if (attList.mFirstListItem) dfile.WriteGroup(66, 1);
    dfile.WriteGroup(2, pBlock ? pBlock->GetName() : "");
    WritePoint(dfile, img, ptInsert);
    dfile.WriteGroup(41, scale);
    dfile.WriteGroup(42, scale);
    dfile.WriteGroup(50, nAngle);
    WriteList(dfile, img, attList);
    if (attList.mFirstListItem) dfile.WriteGroup(0, "SEQEND");
    return true;
}

#include "CodePageText.h"
#include "PonDXFColors.h"
#include "PonDXFFileUnit.h"
#include "PonDXFUnit.h"
#include "SceneItemKinds.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr int layerColourIndex = 256;               // what other programs write for "as the layer"
constexpr std::string_view kFirstInUtf8 = "AC1021"; // the version of 2007

// Groups 10 to 13 and 20 to 23 hold the x and y of the points 0 to 3.
bool ReadPoint(std::span<PointInfo> points, int nGroup, const DVariant& varnt, int precision) {
    const int axis = nGroup / 10, point = nGroup % 10;
    if ((axis != 1 && axis != 2) || point >= std::ssize(points)) return false;
    (axis == 1 ? points[point].x : points[point].y) = varnt.GetIntWithPrecision(precision);
    return true;
}
bool ReadPoint(PointInfo& only, int nGroup, const DVariant& varnt, int precision) {
    return ReadPoint({&only, 1}, nGroup, varnt, precision);
}

struct FontFile {
    std::string_view name, face;
    bool italic;
};
constexpr FontFile serifFonts[] = {
    {"romant", "times new roman", false},
    {"romanc", "times new roman", false},
    {"italict", "times new roman", true},
    {"italicc", "times new roman", true},
};

} // namespace

// --- the file

int SIM_BackScene::DXFIn(const std::filesystem::path& szFile, int a_nPrec) {
    DDXFFile dfile;
    if (dfile.OpenRead(szFile) != 0) return -1;
    SetPrec(a_nPrec);
    mSceneExtentKnownFlag = 0;
    mSceneKnownExtent = {};

    DVariant value;
    while (!dfile.IsEOF()) {
        if (dfile.ReadVariantGroup(value) != 0) continue;
        if (value.Text() == "EOF") break;
        if (value.Text() != "SECTION" || dfile.ReadVariantGroup(value) != 2) continue;
        if (value.Text() == "HEADER")
            ReadHeader(dfile);
        else if (value.Text() == "TABLES")
            ReadTables(dfile);
        else if (value.Text() == "BLOCKS")
            ReadBlocks(dfile);
        else if (value.Text() == "ENTITIES")
            DXFReadEnts(dfile, mSceneItemsList, "ENDSEC");
    }
    LimitInserts();
    return std::exchange(itemsLeftOut, false) ? -1 : 0;
}

void SIM_BackScene::ReadHeader(DDXFFile& dfile) {
    DVariant value;
    while (!dfile.IsEOF()) {
        const int group = dfile.ReadVariantGroup(value);
        if (group == 0 && value.Text() == "ENDSEC") return;
        if (group != 9) continue;
        if (value.Text() == "$ACADVER" && dfile.ReadVariantGroup(value) == 1 &&
            value.Text() >= kFirstInUtf8)
            dfile.ReadUtf8();
        if (value.Text() == "$EXTMIN")
            ReadExtent(dfile, mSceneKnownExtent.L, 1, mSceneKnownExtent.b, 2);
        else if (value.Text() == "$EXTMAX")
            ReadExtent(dfile, mSceneKnownExtent.r, 4, mSceneKnownExtent.t, 8);
    }
}

void SIM_BackScene::ReadExtent(DDXFFile& dfile, int32_t& x, int xFlag, int32_t& y, int yFlag) {
    DVariant value;
    while (!dfile.IsEOF()) {
        const int group = dfile.ReadVariantGroup(value);
        if (group == 0 || group == 9) return dfile.Backup();
        if (group != 10 && group != 20) continue;
        // an extent that was never measured is given as 1e20
        if (!(std::abs(value.GetDouble()) * nPrecMult < 2e9)) continue;
        (group == 10 ? x : y) = value.GetIntWithPrecision(mSceneCoorPrecision);
        mSceneExtentKnownFlag |= group == 10 ? xFlag : yFlag;
    }
}

void SIM_BackScene::ReadTables(DDXFFile& dfile) {
    DVariant value;
    while (!dfile.IsEOF()) {
        if (dfile.ReadVariantGroup(value) != 0) continue;
        if (value.Text() == "ENDSEC") return;
        if (value.Text() != "TABLE" || dfile.ReadVariantGroup(value) != 2) continue;
        if (value.Text() == "LAYER")
            DXFReadEnts(dfile, mSceneLayerList, "ENDTAB", ListContent::Layers);
        else if (value.Text() == "STYLE")
            DXFReadEnts(dfile, mSceneTextStylesList, "ENDTAB", ListContent::Styles);
    }
}

void SIM_BackScene::ReadBlocks(DDXFFile& dfile) {
    const int precision = mSceneCoorPrecision;
    SetPrec(0); // the items of blocks stay in drawing units; their inserts carry the factor
    DXFReadEnts(dfile, mSceneBlocksList, "ENDSEC", ListContent::Blocks);
    SetPrec(precision);
}

void SIM_BackScene::DXFReadEnts(DDXFFile& dfile, SIM_List& el, std::string_view endName,
                                ListContent content) {
    DVariant value;
    while (!dfile.IsEOF()) {
        if (dfile.ReadVariantGroup(value) != 0) continue;
        if (value.Text() == endName) return;
        const SceneItemKind* kind = FindKind(value.Text());
        if (!kind) continue;
        if (Accepts(content, kind->code)) {
            SIM_SceneListItem* item = kind->make(*this);
            try {
                item->ReadDXF(*this, dfile);
                // what belongs to another item goes where that goes
                if (!item->isOnLayout || content != ListContent::Items)
                    AddToList(item, el, content);
            } catch (const ArithmeticError&) { itemsLeftOut = true; }
        } else if (EndsAtOthers(content)) {
            return dfile.Backup();
        }
    }
}

// --- the items

bool SIM_SceneListItem::ReadDXF(SIM_BackScene& img, DDXFFile& dfile) {
    DVariant value;
    while (!dfile.IsEOF()) {
        const int group = dfile.ReadVariantGroup(value);
        if (group == 0) {
            ProcessZeroGroup(img, dfile, value.Text());
            return false;
        }
        if (group == 8) {
            pLayer = img.GetLayer(value.Text());
            continue;
        }
        if (group == 67) isOnLayout = value.GetInt() == 1;
        if (group == 62)
            mEntityColor =
                value.GetInt() == layerColourIndex ? LayerColour : DXFColorToRGB(value.GetInt());
        ProcessData(img, dfile, group, value);
    }
    return true;
}

void SIM_SceneListItem::ProcessZeroGroup(SIM_BackScene&, DDXFFile& dfile, std::string_view) {
    dfile.Backup();
}

void DLayer::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    if (nGroup == 2) strName.SetStr(img.GetHeap(), varnt.Text());
    if (nGroup == 62) mLayerIsHidden = varnt.GetInt() < 0;
    if (nGroup == 70) bFrozen = varnt.GetInt() & 1;
}

void DTextStyle::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    if (nGroup == 2) strName.SetStr(img.GetHeap(), varnt.Text());
    if (nGroup == 40) nSize = varnt.GetIntWithPrecision(img.GetPrec());
    if (nGroup == 50 && varnt.GetInt() > 0) bItal = true;
    if (nGroup == 3) {
        const auto serif = std::ranges::find_if(
            serifFonts, [&](const FontFile& font) { return SameText(font.name, varnt.Text()); });
        const bool isSerif = serif != std::end(serifFonts);
        strFont.SetStr(img.GetHeap(), isSerif ? serif->face : "arial");
        bItal |= isSerif && serif->italic;
        bBold |= SameText(varnt.Text(), "romand");
    }
}

void DLine::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    ReadPoint(pts, nGroup, varnt, img.GetPrec());
}

void DCircle::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    ReadPoint(ptCenter, nGroup, varnt, img.GetPrec());
    if (nGroup == 40) nRadius = varnt.GetIntWithPrecision(img.GetPrec());
}

void DArc::ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) {
    DCircle::ProcessData(img, dfile, nGroup, varnt);
    if (nGroup != 50 && nGroup != 51) return;
    const double angle = varnt.GetDouble() * 3.1416 / 180;
    pts[nGroup - 50] = {Round(ptCenter.x + nRadius * std::cos(angle)),
                        Round(ptCenter.y + nRadius * std::sin(angle)), 0};
}

void DBezier::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    ReadPoint(pts, nGroup, varnt, img.GetPrec());
    if (nGroup == 40) nWidth = varnt.GetIntWithPrecision(img.GetPrec());
}

void DSolid::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    ReadPoint(ptVerts, nGroup, varnt, img.GetPrec());
}

// The middle of a text is half its height above the baseline on which it is drawn. For texts whose
// vertical place is "middle" the canvas sees to that.
int DText::HeightBelowMiddle() const {
    return nAlign % 16 == 4 && nAlign / 16 != 2 ? GetHeight() / 2 : 0;
}

void DText::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    const auto length = [&] { return varnt.GetIntWithPrecision(img.GetPrec()); };
    switch (nGroup) {
    case 1: strText.SetStr(img.GetHeap(), varnt.Text()); break;
    case 7: pStyle = img.GetTextStyle(varnt.Text()); break;
    case 10: // the start of the text; the point of its alignment comes later and counts
    case 11: ptStart.x = length(); break;
    case 20: ptStart.y = length(); break;
    case 21: ptStart.y = SubChk(length(), HeightBelowMiddle()); break;
    case 40:
        nHeight = length();
        exactHeight = std::min(varnt.GetDouble() * img.GetPrecMult(), 1e9);
        if (exactHeight > 0) nHeight = std::max(nHeight, 1); // 0 leaves it to the style
        break;
    case 50: nAngle = varnt.GetInt(); break;
    case 72: nAlign = (nAlign & ~0xF) | (varnt.GetInt() & 0xF); break;
    case 73:
    case 74: nAlign = (nAlign & ~0xF0) | (varnt.GetInt() & 0xF) << 4; break;
    }
}

void DAttrib::ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) {
    if (nGroup == 2)
        strTag.SetStr(img.GetHeap(), varnt.Text());
    else if (nGroup == 70)
        bInvis = varnt.GetInt() & 1;
    else
        DText::ProcessData(img, dfile, nGroup, varnt);
}

void DVertex::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    ReadPoint(ptVert, nGroup, varnt, img.GetPrec());
    if (nGroup == 40) nWidth = varnt.GetIntWithPrecision(img.GetPrec());
    if (nGroup == 42) SetBulge(varnt.GetIntWithPrecision(4));
}

void DVertex::SetBulge(int bulge10000) {
    constexpr int straightest = 299; // what bends less is drawn straight
    nBulge10000 = std::abs(bulge10000) <= straightest ? 0 : bulge10000;
}

void DPolyline::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    if (nGroup == 40) nDefaultWidth = varnt.GetIntWithPrecision(img.GetPrec());
    if (nGroup == 70) bClosed = varnt.GetInt() & 1;
}

void DPolyline::ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) {
    if (name == "SEQEND") return;
    dfile.Backup();
    if (name != "VERTEX") return;
    img.DXFReadEnts(dfile, vertList, "SEQEND", ListContent::Vertices);
    bComplex = HasOwnVertexLooks();
}

bool DPolyline::HasOwnVertexLooks() const {
    for (const DVertex& vertex : Each<DVertex>(vertList))
        if (vertex.nBulge10000 || (vertex.nWidth && vertex.nWidth != nDefaultWidth) ||
            vertex.GetColor() != GetColor())
            return true;
    return false;
}

// One item holds all: the widths and the bulge of a vertex follow its point.
void DLWPolyline::ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) {
    auto* last = static_cast<DVertex*>(vertList.mLastListItem);
    switch (nGroup) {
    case 10: {
        const DisposalHeapUse use(img.GetHeap());
        AddVertex({varnt.GetIntWithPrecision(img.GetPrec()), 0, 0})->mEntityColor = mEntityColor;
        break;
    }
    case 70: bClosed = varnt.GetInt() & 1; break;
    case 43: nDefaultWidth = varnt.GetIntWithPrecision(img.GetPrec()); break;
    case 20:
    case 40:
    case 42:
        if (last) last->ProcessData(img, dfile, nGroup, varnt);
        break;
    }
}

void DLWPolyline::ProcessZeroGroup(SIM_BackScene&, DDXFFile& dfile, std::string_view) {
    if (const auto* first = static_cast<const DVertex*>(vertList.mFirstListItem);
        first && !nDefaultWidth)
        nDefaultWidth = first->nWidth;
    bComplex = HasOwnVertexLooks();
    dfile.Backup();
}

void DBlock::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    isDefined = true;
    if (nGroup == 2) strName.SetStr(img.GetHeap(), varnt.Text());
    ReadPoint(ptInsert, nGroup, varnt, img.GetPrec());
}

void DBlock::ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) {
    if (name == "ENDBLK") return;
    dfile.Backup();
    img.DXFReadEnts(dfile, entList, "ENDBLK", ListContent::BlockItems);
    MoveToInsertPoint();
    FindListExtent(entList, riExtents);
}

bool DInsert::ReadDXF(SIM_BackScene& img, DDXFFile& dfile) {
    nScale100 = 100 * img.GetPrecMult(); // files leave out a scale of 1
    return SIM_SceneListItem::ReadDXF(img, dfile);
}

void DInsert::ProcessData(SIM_BackScene& img, DDXFFile&, int nGroup, DVariant& varnt) {
    if (nGroup == 2) pBlock = img.GetBlock(varnt.Text());
    if (nGroup == 41) nScale100 = varnt.GetIntWithPrecision(img.GetPrec() + 2);
    if (nGroup == 50) nAngle = varnt.GetInt();
    ReadPoint(ptInsert, nGroup, varnt, img.GetPrec());
}

void DInsert::ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) {
    if (name == "SEQEND") return;
    dfile.Backup();
    if (name == "ATTRIB") img.DXFReadEnts(dfile, attList, "SEQEND", ListContent::Attributes);
}

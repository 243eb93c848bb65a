#include "ActivityLog.h"
#include "PonBufferedFile.h"
#include "PonDXFColors.h"
#include "PonDXFUnit.h"
#include "SceneItemKinds.h"

// Drawings inside old network files: lists of records without a size, each ended by a code of 0.
// There is an old form with numbers of 16 bits, colours by index and points without elevation.

namespace {

constexpr int deepestSection = 16; // lists within items

int ReadInt16(DBufferedFile& pFile) {
    int32_t value = 0;
    pFile.ReadSmallInt(value);
    return value;
}

int ReadInt32(DBufferedFile& pFile) {
    int32_t value = 0;
    return pFile.Read(&value, sizeof value) == sizeof value ? value : 0;
}

bool ReadFlag(DBufferedFile& pFile) {
    return ReadInt16(pFile) & 0xFF;
}

void ReadText(DBufferedFile& pFile, SIM_Scene& img, DString& text) {
    const int length = ReadInt16(pFile);
    std::string bytes(std::max(length, 0), '\0');
    bytes.resize(pFile.Read(bytes.data(), static_cast<int>(bytes.size())));
    text.SetStr(img.GetHeap(), bytes);
}

std::string ReadName(DBufferedFile& pFile) {
    std::string name;
    pFile.ReadString(name);
    return name;
}

} // namespace

bool SIM_Scene::ReadScene(DBufferedFile& pFile) {
    if (pFile.IsEOF()) return false;
    const int flags = ReadInt16(pFile);
    b16Bit = flags < 256;
    mSceneExtentKnownFlag = flags & 0xFF;
    ReadBox(pFile, mSceneKnownExtent);
    const bool whole = !ReadSection(pFile, mSceneLayerList, ListContent::Layers) &&
                       !ReadSection(pFile, mSceneTextStylesList, ListContent::Styles) &&
                       !ReadSection(pFile, mSceneBlocksList, ListContent::Blocks) &&
                       !ReadSection(pFile, mSceneItemsList, ListContent::Items);
    LimitInserts();
    return whole;
}

bool SIM_Scene::ReadSection(DBufferedFile& pFile, SIM_List& el, ListContent content) {
    if (nestedSections >= deepestSection) {
        AddToActivityLog("DXF", "Items nested too deeply");
        return true;
    }
    struct Nesting {
        int& depth;
        explicit Nesting(int& depth) : depth(depth) { ++depth; }
        ~Nesting() { --depth; }
    } nesting(nestedSections);

    while (!pFile.IsEOF()) {
        const char code = static_cast<char>(ReadInt16(pFile));
        if (code == 0) return pFile.IsEOF();
        const SceneItemKind* kind = FindKind(code);
        if (!kind) continue;
        SIM_SceneListItem* item = kind->make(*this);
        item->ReadBinary(*this, pFile);
        if (Accepts(content, code)) AddToList(item, el, content);
    }
    return true;
}

int SIM_Scene::Read16or32(DBufferedFile& pFile) const {
    return b16Bit ? ReadInt16(pFile) : ReadInt32(pFile);
}

void SIM_Scene::ReadPoints(DBufferedFile& pFile, std::span<PointInfo> points) const {
    for (PointInfo& point : points) {
        point.x = ReadInt32(pFile);
        point.y = ReadInt32(pFile);
        point.z = b16Bit ? 0 : ReadInt32(pFile);
    }
}

void SIM_Scene::ReadBox(DBufferedFile& pFile, RectInfo& box) const {
    ReadPoints(pFile, {&box.p1, 1});
    ReadPoints(pFile, {&box.p2, 1});
}

void SIM_SceneListItem::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    pLayer = img.GetLayerByNumb(ReadInt16(pFile));
    const int colour = img.Read16or32(pFile);
    mEntityColor = img.b16Bit ? DXFColorToRGB(colour) : colour;
}

void DLayer::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    ReadText(pFile, img, strName);
    mLayerIsHidden = ReadFlag(pFile);
    bFrozen = ReadFlag(pFile);
}

void DTextStyle::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    ReadText(pFile, img, strName);
    ReadText(pFile, img, strFont);
    nSize = img.Read16or32(pFile);
    bItal = ReadFlag(pFile);
    bBold = ReadFlag(pFile);
}

void DLine::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    nWidth = img.Read16or32(pFile);
    img.ReadPoints(pFile, pts);
}

void DCircle::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    img.ReadPoints(pFile, {&ptCenter, 1});
    nRadius = img.Read16or32(pFile);
    crFillColor = ReadInt32(pFile);
}

void DArc::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    DCircle::ReadBinary(img, pFile);
    img.ReadPoints(pFile, pts);
}

void DBezier::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    img.ReadPoints(pFile, pts);
    nWidth = ReadInt32(pFile);
}

void DPolyline::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    bClosed = ReadFlag(pFile);
    bComplex = ReadFlag(pFile);
    nDefaultWidth = img.Read16or32(pFile);
    img.ReadSection(pFile, vertList, ListContent::Vertices);
}

void DVertex::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    img.ReadPoints(pFile, {&ptVert, 1});
    nWidth = img.Read16or32(pFile);
    nBulge10000 = ReadInt16(pFile);
}

void DSolid::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    img.ReadPoints(pFile, ptVerts);
}

void DText::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    img.ReadPoints(pFile, {&ptStart, 1});
    nAlign = ReadInt16(pFile);
    nHeight = img.Read16or32(pFile);
    nAngle = ReadInt16(pFile);
    ReadText(pFile, img, strText);
    std::string style;
    if (pFile.ReadString(style) > 0) pStyle = img.GetTextStyle(style);
}

void DAttrib::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    DText::ReadBinary(img, pFile);
    bInvis = ReadFlag(pFile);
    ReadText(pFile, img, strTag);
}

// Invisible and tag stand there twice.
void DAttdef::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    DAttrib::ReadBinary(img, pFile);
    bInvis = ReadFlag(pFile);
    ReadText(pFile, img, strTag);
}

void DBlock::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    ReadText(pFile, img, strName);
    img.ReadPoints(pFile, {&ptInsert, 1});
    img.ReadBox(pFile, riExtents);
    isDefined = true;
    img.ReadSection(pFile, entList, ListContent::BlockItems);
}

void DInsert::ReadBinary(SIM_Scene& img, DBufferedFile& pFile) {
    SIM_SceneListItem::ReadBinary(img, pFile);
    pBlock = img.GetBlock(ReadName(pFile));
    img.ReadPoints(pFile, {&ptInsert, 1});
    nScale100 = img.Read16or32(pFile);
    nAngle = ReadInt16(pFile);
    img.ReadSection(pFile, attList, ListContent::Attributes);
}

#include "CodePageText.h"
#include "FileNames.h"
#include "HcmEdition.h"
#include "IniFile.h"
#include "NetworkFileFormats.h"
#include "PonBufferedFile.h"
#include "PonDetectTemplUnit.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include "StoredPaths.h"
#include <algorithm>
#include <array>
#include <utility>

// ---- the record ----

int TCNetwork::StringSizeOf() const {
    return static_cast<int>(FileDesc.size() + analyst.size() + altern.size()) + 6;
}

void TCNetwork::WriteToFile(DBufferedFile& file) {
    // Programs before version 60 know no offset from the end of walking.
    const eRefPos kept = DefRefTo;
    if (mNetworkFileVersion < 60 && DefRefTo == ref170) DefRefTo = refYellow;
    TBaseClass::WriteToFile(file);
    DefRefTo = kept;
}

void TCNetwork::writeChildren(DBufferedFile& file) {
    file.WriteStr(FileDesc);
    file.WriteStr(analyst);
    file.WriteStr(altern);
    for (TCNode* node : Nodes()) node->WriteToFile(file);
    if (mNetworkFileVersion >= 70)
        for (const auto& one : detectTemplates) one->WriteToFile(file);
    constexpr RecordHeader end{OT_END_FILE, 0, 0};
    file.Write(&end, sizeof end);
}

// ---- questions before a save ----

namespace {

bool HasPedestrians(const ApproachBlock& approach, const HcmEdition& edition) {
    return std::ranges::any_of(std::array{edition.mainCrosswalk, edition.additionalCrosswalk},
                               [&](const CrosswalkFields& fields) {
                                   return approach.*fields.lengthByUser ||
                                          approach.*fields.pedestriansByUser ||
                                          approach.*fields.yieldRateByUser ||
                                          approach.*fields.platooningByUser;
                               });
}

std::string HCMEditionsText(bool hcm2010, bool hcm6th) {
    const std::string both = hcm2010 && hcm6th ? " and " : "";
    return (hcm2010 ? kHcm2010.name : "") + both + (hcm6th ? kHcm6th.name : "");
}

std::string Extension(const std::filesystem::path& name) {
    return LowerCase(name.extension().string());
}

} // namespace

bool TCNetwork::ConfirmCompatibilitySave() {
    bool hcm2010 = false, hcm6th = false;
    for (TCNode* node : Nodes()) {
        for (const auto& approach : node->mApproachs) {
            hcm2010 = hcm2010 || (approach && HasPedestrians(*approach, kHcm2010));
            hcm6th = hcm6th || (approach && HasPedestrians(*approach, kHcm6th));
        }
    }
    if (!hcm2010 && !hcm6th) return true;
    const auto answer = mHost->AskCompatibility(
        "Compatibility Mode", "When using compatibility mode, Crosswalk Length, Yield Rate, "
                              "Pedestrian Volume, Ped Platooning will not be saved for " +
                                  HCMEditionsText(hcm2010, hcm6th) +
                                  " TWSC Ped analysis. Kestrova recommends you print a report "
                                  "displaying the current values and results.");
    if (answer == INetworkHost::Compatibility::PrintReports) mHost->PrintPedestrianReports();
    return answer != INetworkHost::Compatibility::Cancel;
}

bool TCNetwork::ConfirmSave(const std::filesystem::path& name, FileFormat format) {
    const std::string extension = Extension(name);
    if (extension == ".tf" && CountIntersections() > 1) {
        mHost->Warn("Templates may not be comprised of more than one intersection.");
        return false;
    }
    if (extension == ".po7" &&
        !mHost->Ask("Save6",
                    "Saving file in Pontara 6 format will lose some new data items.\n"
                    "Items include linked backgrounds, detector settings, simulation settings.\n"
                    "Do you still wish to save in version 6 format?"))
        return false;
    const bool version9 = format == FileFormat::V91 || format == FileFormat::V90;
    return !version9 || extension == ".sav" || ConfirmCompatibilitySave();
}

// ---- saving ----

bool TCNetwork::SaveFile(const std::filesystem::path& name, SaveMode mode, FileFormat format) {
    if (mode != SaveMode::Recovery && !ConfirmSave(name, format)) return false;
    const auto complain = [&](const std::string& text) {
        if (mode == SaveMode::Recovery)
            mHost->Log("Save", text);
        else
            mHost->Warn(text);
        return false;
    };
    const BusyHost busy(*mHost, "Saving File");
    const std::string shownName = FromDisplay(name.string());
    DBufferedFile file;
    if (file.OpenWrite(name) != 0)
        return complain("File '" + shownName + "' could not be opened or created.");

    mSampleFileFlag = 0;
    bMOEsCalced40 = bMOEsCalcedUnused = false;
    bLoadRecalcNeeded40 = bLoadRecalcNeededUnused = true;
    const FormatInfo& written = FormatOf(format);
    const int16_t formerVersion = std::exchange(mNetworkFileVersion, written.version);
    bool saved = false;
    try {
        file.WriteStr(written.header);
        WriteToFile(file);
        WriteTail(file, name);
        const bool keepFormer = mode == SaveMode::Copy || (mode == SaveMode::Network && bToBackup);
        saved = file.Close(keepFormer ? BackupFileName(name) : std::filesystem::path());
        if (!saved) mHost->Log("Save", FromDisplay(file.Error()));
    } catch (const std::exception& problem) { mHost->Log("Save", problem.what()); }
    if (!saved) {
        mNetworkFileVersion = formerVersion;
        return complain("File Write Error " + shownName);
    }
    if (mode == SaveMode::Network) {
        // A network saved under another name takes the settings of its reports and simulation
        // along.
        if (name != NetworkFileName) {
            TakeOverBackgrounds(name);
            CopySideSettings(NetworkFileName, name);
        }
        SaveSideSettings(name);
        mNetworkIsChanged = bToBackup = false;
        mHost->NetworkSaved(name);
    }
    return true;
}

// A network that came by mail, or out of a data file, has none when it replaces the one that it
// was. Where a folder has been renamed since, its pictures are in the new one.
void TCNetwork::TakeOverBackgrounds(const std::filesystem::path& replaced) {
    const std::filesystem::path former = NetworkFileName.parent_path();
    std::error_code ignored;
    for (int i = 0; i < mNetBackObjList.Count(); ++i)
        if (std::filesystem::path& file = mNetBackObjList.GetBackObj(i).mBackObjFilename;
            !std::filesystem::exists(file, ignored))
            file = PlaceOfStored(StoredPath(file, former), replaced.parent_path());
    if (NetworkFileName.empty() || !mNetBackObjList.Empty() || !mNetBackObjList.away.empty())
        return;
    const IniFile own = CreateNetIniFileObject(), theirs(SideSettingsPath(replaced));
    if (own.FileName() != theirs.FileName() && own.ReadInteger(kBackgroundSection, "Number") > 0)
        return; // they have been removed since
    mNetBackObjList.ReadFromSTX(theirs, kBackgroundSection, *mHost);
    if (mNetBackObjList.Empty()) return; // nothing to calculate or draw anew
    NetTrans trans(*this, false);
    AddToNetworkCurChanges(NET_CHANGED_ATTACHED_DXF);
    trans.end();
}

void TCNetwork::SaveSideSettings(const std::filesystem::path& name) {
    IniFile settings(SideSettingsPath(name));
    IniFile::Batch batch(settings);
    mNetBackObjList.WriteToSTX(settings, kBackgroundSection);
    settings.WriteInteger(kBackgroundSection, "CenterX", mSceneCenter.x);
    settings.WriteInteger(kBackgroundSection, "CenterY", mSceneCenter.y);
    // those of earlier versions
    RetellPaths(settings, settings.ReadSections(), settings.FileName().parent_path());
    if (!batch.Finish())
        mHost->Warn("The backgrounds could not be saved. " + FromDisplay(settings.Error()));
}

#pragma once
#include "Lookups.h"
#include "ProjectClass.h"
#include <optional>

namespace harbek {

// The data module: the catalogue, the one open project, and the trips that follow from them.
//
//   project -< alternative -< phase (by date) -< land use -< chosen rate (one a day and period)
//                                                         -< chosen pass-by
//
// Operations throw SqlError with the engine's or a trigger's text, unless they are said to show
// their failure. Those that change the project set FHasChanged.
class TdmData : public Lookups {
public:
    // shows its faulty lines
    TdmData(SqlConnection& emptyDatabase, IPrompts& user, const std::filesystem::path& catalogue);

    TProject FProject;

    // ---- the project as a whole ----
    // Puts another project in the open one's place. When `fill` throws, the former one stays as it
    // was.
    void ReplaceProject(const std::function<void()>& fill);
    // with its first alternative and phase; shows its failure
    bool DoAddProjectFile(const TProject& values);
    void DoDeleteProjectFiles();
    void DoUpdateProjectInfo();   // from FProject
    void DoInsertProjectRecord(); // of FProject, which learns its id and version

    // ---- alternatives, phases, land uses; adding, copying and removing show their failure ----
    void DoAddAlternative(Name name, Id project);
    void DoCopyAlternative(Name name, Id project, Id source);
    void DoChangeAlternativeName(Name name, Id id);
    void DoChangeAlternativeCompDate(TDateTime date, Id id);
    void DoRemoveAlternative(Id id);
    void DoAddPhase(Name name, Id alt);
    void DoUpdatePhase(Name name, TDateTime date, Id id);
    void DoRemovePhase(Id id);
    Id DoAddLandUse(Id phase, Name name, double size); // -1 when it failed
    void DoUpdateLandUse(Id id, double size, Name name);
    Id DoCopyLandUse(Id id); // the copy; 0 when it failed
    void DoDeleteLandUse(Id id);

    Id DoInsertAlternativeRecord(Id project, Name name, TDateTime date);
    Id DoInsertPhaseRecord(Id alt, Name name, TDateTime date);
    Id DoInsertLandUseRecord(Id phase, Name name, double size);

    std::string DoGetUniqueAlternativeName(Id project);
    std::string DoGetUniquePhaseName(Id alt);
    std::string DoFindTitleNickname(Id title); // "OFFICE 2"

    // The times for which rates are chosen: days by their order descending, then periods.
    std::vector<TimePeriod> TimePeriodsOf(const Scope& scope);
    std::vector<TimePeriod> DoSetupTimePeriodListAlt(Id alt) {
        return TimePeriodsOf({ResultLevel::Alternative, alt});
    }
    std::string NameOf(TimeSlot time);

    // ---- rates ----
    Id StoreCustomRate(const Rate& rate); // in the place of the one of that title, category, time,
                                          // unit and version
    Id DoUpdateCustomRate(const Rate& arate);      // the same; shows its failure and answers 0
    Id FindCustomRate(const Rate& rate);           // 0 without one
    bool HasOtherFigures(Id id, const Rate& rate); // the stored one of that id
    bool HasOtherFigures(Id id, const PassByRate& rate);
    // How many land uses besides this one would get other trips by storing the rate.
    int64_t OthersChangedBy(const Rate& rate, Id landUse);
    int64_t OthersChangedBy(const PassByRate& rate, Id landUse);
    void DoDeleteRate(Id rate);
    void DoCreateNewVersionSource(Name source);
    void DoDeleteVersionSourceItem(Id id);
    Id DoInsertVersionRecord(Name name, Name source, bool standard); // or finds it

    // The user's own custom rates outlast every project. A project brings copies of those that it
    // uses; they stand in for the own ones only while it is open, so every other project begins
    // with PutBackOwnRates. What the user did to his rates since the program began can be done
    // again on the set that another window has stored.
    using RateChange = std::function<void(TdmData&)>;
    std::function<void()> PutBackOwnRates;
    std::vector<RateChange> ownRateChanges;
    void DeleteCustomRates(); // all but the catalogue's; no project may use them
    // Works on the user's own rates, without a project. Then everything is as it was before.
    void WithOwnRates(const std::function<void()>& work);

    void DoInsertRlRateRecord(Id landUse, const RateChoice& choice);
    void DoUpdateRLRate(Id projectRate, Id landUse, const RateChoice& choice);
    void DoDeleteProjectRateID(Id id);
    // in the place of its former ones
    void ChooseRates(Id landUse, const std::vector<RateChoice>& choices);

    // A selection table offers the rates of a title and unit; at most one of a day and period is
    // marked `Selected`.
    std::unique_ptr<WorkingTable> DoMakeTmpTable(Id title, Id unit);
    // as stored for the land use, or all where that is none of these
    void DoUpdateSelectedRates(Id landUse, const WorkingTable& table);
    void DoDeselectRatesWithSameTime(const WorkingTable& table, Id rate);
    // One for each time without a mark, or for this time only: that which is stored for the land
    // use, else the published one, else the user's own, the newest of those that the project uses
    // before the newest of all.
    void DoSelectAllRates(const WorkingTable& table, TimeSlot only = {});
    void DoClearAllRates(const WorkingTable& table);

    // ---- pass-by ----
    void DoCreateDefaultPassByValues(Id landUse, Id title, Id version);
    void DoClearLandUsePassByValues(Id landUse);
    Id DoInsertLandUsePassByRecord(Id landUse, Id passBy);
    // -1 without one of that title, version and time
    Id DoCheckForExistingPassByRate(const PassByRate& rate);
    void DoAddCustomPassByRate(const PassByRate& rate); // says how it went
    void DoUpdateCustomPassByRate(Id id, const PassByRate& rate);
    Id DoInsertPassByRecord(const PassByRate& rate); // or updates it
    double DoGetPassByAmount(Id landUse, TimeSlot time);

    std::unique_ptr<WorkingTable> MakePassByTable();
    void DoClearTempPassByTable(const WorkingTable& table);
    void DoPopulatePassByTable(Id title, Id version, const WorkingTable& table);
    void DoSaveSelectedPassBy(Id landUse, const WorkingTable& table);

    // ---- internal capture ----
    // the groups, all others, the totals
    std::vector<ICGroupRow> DoCalcICTrip(const Scope& scope, TimeSlot time);
    CaptureRates DoGetICRates(Id source, Id icTime, GroupPair pair);
    void DoInsertCustomICRate(GroupPair pair, Id icTime, CaptureRates rates);
    void DeleteCustomICRates();
    void DoResetInternalCaptureCustomRates();
    void DoClearInternalCaptureCustomRates();
    // a standard source whose figures the catalogue does not hold
    bool LacksCaptureRates(Id source);
    std::string CaptureSourceLabel(Id source);
    NamedList CaptureSources(); // under their labels
    NamedList CaptureTimesOf(Id source);
    // A row for each group (ICGroupID, Col0: its name) and a column for each (Col1 ...), both by
    // name. Exiting: the shares of the row's exits that go to the column; entering: of the row's
    // entries that come from it. NULL where the source lacks all.
    enum class CaptureSide { Exiting, Entering };
    Rows CaptureMatrix(Id source, Id icTime, CaptureSide side);

    double DoGetProxFactor(Id source, GroupPair pair, Id alt);
    double DoGetOccupancy(Id group, Id alt);
    Rows qryProx(Id alt); // Name, Distance (feet), Factor, SrcID, DestID, SourceID
    Rows qryOcc(Id alt);  // Name, Occupancy, ICGroupID
    // 0 takes the value away. An occupancy below 0.01 is refused; that failure is shown.
    void DoICConfigHandleOccupancyAfterPost(Id alt, Id group, double occupancy);
    void DoICConfigHandleProximityAfterPost(Id alt, GroupPair pair, double distance);
    void DoInsertDistanceRecord(Id alt, GroupPair pair, double distance);
    void DoInsertOccupancyRecord(Id alt, Id group, double occupancy);

    // ---- driveways and notes ----
    Id DoAddDriveway(Id alt, Id phase, Name name, Name description);
    void DoEditDriveway(Id id, Id alt, Id phase, Name name, Name description);
    void DoDeleteDriveway(Id id);
    std::string DoGetUniqueDrivewayName(Id alt);
    Id DoInsertDrivewayPctRecord(Id alt, Id phase, Id driveway, TimeSlot time, int pctIn,
                                 int pctOut);
    // `all`: the percentage that all driveways share equally
    void AddMissingDrivewayShares(Id alt, Id phase, TimeSlot time, int all);
    static int EqualShare(int all, std::size_t place, std::size_t count); // they add up to all
    void SetDrivewayShare(Id drivewayPct, int pctIn, int pctOut);
    // those that serve the phase, with the trips that their shares give; none without a time
    Rows qryDriveways(Id alt, Id phase, TimeSlot time, const TripCount& added);
    static std::string DistributedShare(const Rows& driveways); // empty when it is the whole

    void DoInsertNote(NotePlace place, Name text, Name author, TDateTime date, Name recType);
    void DoUpdateNote(Id note, NotePlace place, Name text, Name author, TDateTime date,
                      Name recType);
    void DoDeleteNote(Id landUse); // all of that land use
    void DeleteOneNote(Id note);
    Rows qryNote(NotePlace within = {});

    // ---- results; each brings the working tables up to date ----
    PhaseResult DoResultPhaseQuery(const Scope& scope, TimeSlot time);
    std::vector<TimePeriodResult> DoTimePeriodResultQuery(const Scope& scope);
    struct LandUseDetail {
        Rows qryLandUse1, qryLandUse2; // what it is; its rates and trips
    };
    LandUseDetail DoLandUseQuery(Id landUse);
    Rows DoLandUseSummary(Id phase);
    Rows DoLUDetailReportQry1(Id landUse);
    // CustN, TotalN, EnterN, ExitN for each
    Rows DoCustReportQry(const Scope& scope, const std::vector<TimeSlot>& columns);
    Rows DoBuildCSV(Id alt, TimeSlot time);
    TripCount DoCalcTrips(Id landUse, TimeSlot time); // without the working tables

    void UpdateWorkingTables(); // does nothing while no table has changed
    TripCount GetTripValuesFromTempTripsTable(Id landUse, TimeSlot time) const;

private:
    // The change gets the id that the version has in the set that it is done on.
    void Remember(Id version, const std::function<void(TdmData&, Id)>& change);
    void RememberPassBy(const PassByRate& rate);
    void UpdatePassBy(Id id, const PassByRate& rate);

    struct CachedTrips {
        TripCount trips;
        bool hasSplit = false, custom = false;
        bool operator==(const CachedTrips&) const = default;
    };
    const CachedTrips* FindTrips(Id landUse, TimeSlot time) const;
    void UpdateTempVWProjectRateTable();
    void UpdateTempTripsTable();

    void CreateSQLiteDatabaseTables(const std::filesystem::path& catalogue);
    void RegisterFunctions();

    std::string FreeName(const std::string& stem, Id after, const std::function<bool(Name)>& taken);
    Id CopyLandUse(Id source, Id phase, Name name);
    void CopyStandardCaptureRates(double share);
    void PutBackCaptureRates(); // those that a new project begins with
    std::vector<LandUseResult> LandUsesOf(const Scope& scope, TimeSlot time);
    std::vector<ICGroupRow> CaptureAmong(const std::vector<LandUseResult>& landUses, Id alt,
                                         TimeSlot time);
    int PassByEachWay(const PhaseResult& result, TimeSlot time);

    // The condition on a project-rate row, with the alternative as ?1 and the phase as ?2.
    static std::string InScope(ResultLevel level);

    std::map<std::pair<Id, TimeSlot>, CachedTrips> tempTrips; // the rows of temp_trips
    std::optional<int64_t> workingRevision;
    Rows firstCaptureRates;
};

} // namespace harbek

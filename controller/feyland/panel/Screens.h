#pragma once
#include "panel/Panel.h"
#include "tables/Tables.h"

// The screens by topic. Each function puts its own into the table, by number.
namespace feyland {

using namespace layout;
using Screens = std::vector<Screen>;

enum ScreenNumber : uint16_t {
    kIdentificationScreen = 0,
    kMainMenu = 1,
    kMoreMenu,
    kSsmPrompt,
    kSectionPrompt,
    kIntersectionSetup,

    kSsmMenu = 19,
    kSignatureMenu = 22,
    kDetectorMenu = 23,
    kSectionSetup,
    kCommandSetup,
    kControlModeSetup,
    kCycleLengths,
    kComputationalChannels,
    kLevelMatrix,
    kGroupSetup,
    kGroupSensorSetup,
    kGroupOutputs,
    kVolOccPeriod,
    kThresholdSetup,
    kAlgorithmControl,
    kSectionStatus,
    kSignatureSetup,
    kSignatureValues,
    kSampleSetup,
    kSignatureWeights,

    kSchedulerMenu = 50,
    kDateAndTime,
    kSchedule,
    kDayPlanPrompt,
    kDayPlan,
    kActionPrompt,
    kAction,
    kTimeBaseParameters,
    kTimeBaseStatus,

    kSensorMenu = 59,
    kAuxOutputMenu = 61,
    kQueueOutput,
    kOccupancyOutput,
    kNonArterialOutput,
    kSensorData,
    kSensorStatus,
    kSectionMenu = 71,

    kCommunicationMenu = 73,
    kGeneralParms,
    kPortParms,
    kSyncAndBackup,
    kIpSetup,
    kBinding,
    kPortStatus,
    kRetryTimes,

    kAdaptiveSslPrompt = 86,
    kAdaptiveSslMenu = 87,
    kAllocAdjust,
    kTravel,
    kDetection,
    kSmoothing,

    kAdaptiveSsmPrompt = 98,
    kAdaptiveSsmMenu = 99,
    kSsmSetup,
    kAdaptiveOperation,
    kPeriods,
    kGreenUtilization,
    kSslStatus,

    kUtilityMenu = 110,
    kLogin,
    kAccessCodes,
    kUnitParms,
    kPresetSelection,
    kPresetWarning,
    kBackupWarning,
    kRestoreWarning,
    kExportMenu,
    kImportMenu,

    kAdaptiveMainMenu = 200,
    kStatusMenu = 201,
    kReservedScreen = 202,
    kSummaryScreen,
    kIntersectionStatus,
    kIntersectionCounters,
    kScreenCount,
};

void AddSectionScreens(Screens& screens);
void AddSensorScreens(Screens& screens);
void AddAdaptiveScreens(Screens& screens);
void AddSchedulerScreens(Screens& screens);
void AddCommunicationScreens(Screens& screens);
void AddStatusScreens(Screens& screens);
void AddUtilityScreens(Screens& screens);

// An element of a table as a field, with the table's place, range and names. Of a table that has a
// file for each record it is that of the record which the operator has chosen.
Field FieldOf(const Table& table, std::string_view name);
Field FieldOf(const Table& table, const Element& element);
Field Per(size_t recordSize, Field field); // the same for what no file carries
Records RecordsOf(const Table& table, Index index);

// A record to a line. Each word of `headings` ends above a field, from the left; the first above
// the record's number or name. A title, where there is one, stands above the headings.
Screen Listing(const char* title, const char* headings, Records records,
               const std::vector<Field>& fields);
Screen Named(ValueNameList names, Screen screen); // its lines, in place of their numbers

// Fields that a loop puts on a line, by their columns.
struct Column {
    int last; // the column of the field's last character
    Field field;
    int count = 1, step = 3, stride = 1; // copies further right
};
void AddToLine(PanelLine& line, const Column& column);
PanelLine LineWith(std::string_view text, std::initializer_list<Column> columns);
void AddAddress(PanelLine& line, int firstColumn, Field firstOctet, int stride);
// stored with its last octet first
void AddAddressNumber(PanelLine& line, int firstColumn, const Field& number);

PanelText ClockText(PanelEngine& panel, int); // 21 columns

Screen RecordPrompt(const char* text, int records, Routine open);

} // namespace feyland

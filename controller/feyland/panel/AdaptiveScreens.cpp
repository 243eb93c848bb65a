#include "panel/Screens.h"

namespace feyland {
namespace {

static_assert(sizeof(SsmContext) <= std::numeric_limits<decltype(Field::recordStride)>::max());

bool OpenAdaptiveSslMenu(PanelEngine& panel) {
    return OpenRecordScreen(panel, kAdaptiveSslMenu);
}
bool OpenAdaptiveSsmMenu(PanelEngine& panel) {
    return OpenRecordScreen(panel, kAdaptiveSsmMenu);
}

Screen AllocAdjustScreen() {
    const auto field = [](const char* name) { return FieldOf(AllocAdjustTable(), name); };
    const auto phases = [&](const char* label, const char* name) {
        return LineWith(label, {{11, field(name), kPhases, 4}});
    };
    return Lines("SSL-## Phs 1   2   3   4   5   6   7   8",
                 {phases("MaxAlloc", "maxSplit%d"), phases("Det Cali", "targetSaturation%d"),
                  phases("RateLim", "rateLimit%d"), phases("Storage", "options%d"),
                  LineWith("Period Time  Min       Max",
                           {{19, field("minCycleTime")}, {29, field("maxCycleTime")}}),
                  LineWith("Green Band   Min       Max",
                           {{19, field("minGreenBand")}, {29, field("maxGreenBand")}}),
                  LineWith("Utilization            Max", {{29, field("maxUtilization")}})});
}

Screen TravelScreen() {
    const Table& table = TravelTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    Screen screen = Listing(
        "SSL-## Travel", "Path Phase    Int Time  Red Inc 12345678", RecordsOf(table, kSecondIndex),
        {field("coordPhase%d"), field("upstreamInt%d"), field("lagTime%d"),
         field("maxStartReduce%d"), field("maxStartIncrease%d"), field("pphases%d")});
    std::vector<PanelLine>& heading = screen.pages[0].heading;
    heading.insert(heading.begin() + 1, Line("     Coord UpStrm  Lag MaxStart   Phases"));
    return screen;
}

Screen DetectionPage(const char* title, const char* element) {
    const Table& table = DetectorsTable();
    return Listing(title, "List   P1  P2  P3  P4  P5  P6  P7  P8", RecordsOf(table, kSecondIndex),
                   FieldOf(table, element).Times(kPhases, table[element].entryStep));
}

Screen SslListing(const char* title, const char* headings, const std::vector<Field>& fields) {
    return Listing(title, headings, RecordsOf(PlanFlioTable(), kSecondIndex), fields).Live();
}

Screen SslStatusScreen() {
    const Table& table = PlanFiloTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    std::vector<Field> flags;
    for (const Element& element : table.groups[0].elements)
        if (element.numbering == Numbering::Bit) flags.push_back(FieldOf(table, element));
    return SslListing("SSM-## Int Status                  more>",
                      "Int Period Start NextPlan SslErr SsmErr",
                      {field("curPeriod"), field("curOffset"), field("curSplit"), field("sslError"),
                       field("ssmError")})
        .Beside(SslListing("SSM-## Int Status                 <more", "Int  A C W T D S", flags));
}

} // namespace

void AddAdaptiveScreens(Screens& screens) {
    screens[kAdaptiveSslPrompt] = RecordPrompt("Enter SSL #", kIntersections, OpenAdaptiveSslMenu);
    screens[kAdaptiveSslMenu] =
        Menu("Adaptive SSL-##  Menu", {"1.AllocAdjust  4.Smoothing", "2.Travel", "3.Detection"},
             {kAllocAdjust, kTravel, kDetection, kSmoothing});
    screens[kAllocAdjust] = AllocAdjustScreen();
    screens[kTravel] = TravelScreen();
    screens[kDetection] =
        DetectionPage("SSL-## Green Util Detectors        more>", "greenUtilDets%d")
            .Beside(DetectionPage("SSL-## Arrival Detectors          <more", "arrivalDets%d"));
    screens[kSmoothing] = Form("SSL-## Smoothing", 22,
                               {{"Det Smooth", FieldOf(IntSmoothingTable(), "detSmooth")},
                                {"Det Up Pred", FieldOf(IntSmoothingTable(), "detUpPred")}});

    screens[kAdaptiveSsmPrompt] = RecordPrompt("Enter SSM #", kSections, OpenAdaptiveSsmMenu);
    screens[kAdaptiveSsmMenu] =
        Menu("Adaptive SSM-##  Menu",
             {"1.SSM Setup   4.Periods    7.Int Status", "2.Operation   5.GreenUtil"},
             {kSsmSetup, kAdaptiveOperation, 0, kPeriods, kGreenUtilization, 0, kSslStatus});
    screens[kSsmSetup] =
        Listing("SSM-## Setup", "Position  SSL", RecordsOf(SsmSetupTable(), kSecondIndex),
                {FieldOf(SsmSetupTable(), "sslNum")});
    screens[kAdaptiveOperation] =
        Form("SSM-## Operation", 24,
             {{"System Enable", FieldOf(AdaptiveEnableTable(), "systemEnable")},
              {"SSM Mode", FieldOf(AdaptiveEnableTable(), "ssmMode")}});
    constexpr const char* kByPhase = "Int   P1  P2  P3  P4  P5  P6  P7  P8";
    screens[kPeriods] =
        SslListing("SSM-## Periods                     more>", "Int  Period  StrtTime",
                   {FieldOf(PlanFlioTable(), "period"), FieldOf(PlanFlioTable(), "offset")})
            .Beside(SslListing("SSM-## Splits                     <more", kByPhase,
                               FieldOf(PlanFlioTable(), "split%d").Times(kPhases)));
    screens[kGreenUtilization] =
        SslListing("SSM-## Green Utilization", kByPhase,
                   FieldOf(SmoothedGreenUtilizationTable(), "smoothedGrn%d").Times(kPhases));
    screens[kSslStatus] = SslStatusScreen();
}

} // namespace feyland

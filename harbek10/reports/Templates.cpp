#include "Templates.h"

namespace harbek {
namespace {

const QString kPortrait = "page portrait margin=40\n", kLandscape = "page landscape margin=36\n";

const QString kProjectLines = R"(
    gap 4
    columns 9l 61l 18r 12r
    row | | | Open Date: | [OpenDate]
    row | Project: | [ProjectName] | Analysis Date: | [AnalysisDate]
    rule
)";

QString Title(const QString& title, const QStringList& subtitles = {}) {
    QString band = "title\nrow bold center size=12 | " + title + "\n";
    for (const QString& subtitle : subtitles) band += "row center size=10 | " + subtitle + "\n";
    return band;
}

QString Footer(const QString& pageNumber = "", const QString& above = "") {
    return "pagefooter\n" + above +
           "rule\nrow center size=8 | [DataVersion]\ncolumns 15l 70c 15r\n" +
           "row size=8 | | {bold} HARBEK 10 - KESTROVA | " + pageNumber + "\n";
}

QString CaptureBlock(const QString& hour, const QString& source) {
    return QString(R"(
        header
          gap 12
          row bold size=10 | %1
          columns 24l 10c 10c 10c 10c 10c 10c 10c 10c
          row bold | | {frame fill=#e6e6e6 span=4} Entering Trips | {frame fill=#e6e6e6 span=4} Exiting Trips
          row bold frame fill=#e6e6e6 | Category | Internal | External | Total | Percent | Internal | External | Total | Percent
        master %2 keep
          row frame | [Category] | [IntEnter] | [ExtEnter] | [TotEnter] | [PerEnter] | [IntExit] | [ExtExit] | [TotExit] | [PerExit]
    )")
        .arg(hour, source);
}

QString Matrix(const QString& left, const QString& above, const QString& source) {
    return QString(R"(
        header
          gap 14
          columns 22l 13c 13c 13c 13c 13c 13c
          row bold | %1 | {span=6} %2
        master %3 keep
          row frame | [Col0] | [Col1] | [Col2] | [Col3] | [Col4] | [Col5] | [Col6]
    )")
        .arg(left, above, source);
}

// The summary has the same four cells under each of its times.
class Summary {
public:
    explicit Summary(int times) : columns(times), before(times == 1 ? 4 : 2) {}

    QString Text() const {
        return (columns > 2 ? kLandscape : kPortrait) + Head() + Rows() + Totals() + Foot();
    }

private:
    // # is the time's number, @ counts its figures on
    QString ForEachTime(const QString& cells) const {
        QString all;
        for (int time = 1, figure = 1; time <= columns; ++time)
            for (const QChar c : cells) {
                if (c == '#')
                    all += QString::number(time);
                else if (c == '@')
                    all += QString::number(figure++);
                else
                    all += c;
            }
        return all + "\n";
    }
    QString Columns() const {
        return (columns == 1 ? "columns 7c 33l 10c 24l" : "columns 7c 40l") +
               ForEachTime(" 3c 9c 9c 9c");
    }

    QString Head() const {
        const QString band = Title("Trip Generation Summary",
                                   columns == 1 ? QStringList{"[Title]"} : QStringList{}) +
                             R"(
            gap 4
            columns 12l 58l 18r 12r
            row | Alternative: | [AlternativeName] | |
            row | Phase: | [PhaseName] | Open Date: | [OpenDate]
            row | Project: | [ProjectName] | Analysis Date: | [AnalysisDate]
            rule
            columnheader
        )" + Columns();
        const QString captions = ForEachTime(" | {size=11} * | Enter | Exit | Total") + "gap 3\n";
        if (columns == 1)
            return band + "row bold underline | ITE | Land Use | Size | Units" + captions;
        return band + "row bold | |" + ForEachTime(" | {span=4} [Head#]") +
               "row bold underline | ITE | Land Use" + captions;
    }

    QString Rows() const {
        const QString band = "master frxCustDataSet\nrow | [Code] | [LandUseName]";
        const QString trips = ForEachTime(" | [Cust#] | [Enter#] | [Exit#] | [Total#]");
        const QString uncounted = "master WithoutRate\nrow left ink=#c00000 | [Time]: no trips are "
                                  "counted for want of a rate: [LandUses]\n";
        if (columns == 1) return band + " | [UnitSize] | [UnitName]" + trips + uncounted;
        return band + trips +
               QString("row size=8 ink=#505050 | | {span=%1} [UnitSize] [UnitName]\ngap 3\n")
                   .arg(1 + 4 * columns) +
               uncounted;
    }

    QString Totals() const {
        const auto line = [this](const QString& style, const QString& name, const QString& stem) {
            return QString("row %1 | {left span=%2} %3").arg(style).arg(before).arg(name) +
                   ForEachTime(QString(" | | [%1@] | [%1@] | [%1@]").arg(stem));
        };
        return "summary\nrule\n" + line("", "Unadjusted Volume", "v") +
               line("", "Internal Capture Trips", "ic") + line("", "Pass-By Trips", "apb") +
               line("bold", "Volume Added to Adjacent Streets", "avt") + "rule\n" +
               ForEachTime("row left | [ICPercent#]\n");
    }

    static QString Foot() {
        return Footer("P. [Page#]",
                      "row left size=8 | * - Custom rate used for selected time period.\n");
    }

    const int columns, before; // cells before those of the first time
};

} // namespace

ReportLayout frxDetLU() {
    return ReportLayout::Parse(
        kLandscape + Title("Detailed Land Use Data", {"[LandUse]", "[Title3]", "[Scope]"}) +
        kProjectLines +
        R"(
        columnheader
          style size=8
          columns 30l 6c 7c 6c 6c 6c 5c 5c 5c 5c 5c 20l 5c
          row bold | | Total | Pass-By | Avg | Min | Max | Std | Avg | % | % | Use | |
          row bold underline | Day / Period | Trips | Trips | Rate | Rate | Rate | Dev | Size | Enter | Exit | Eq. | Equation | R2
        master frxDetLUDataSet
          gap 4
          row | {nowrap} [NAME] | [TRIPS] | [PASSBY] | [AvgRate] | [RateMin] | [RateMax] | [StdDev] | [AvgSize] | [DistIn] | [DistOut] | [UseEquation] | [Equation] | [R2]
          row left ink=#505050 | Source : [Source]     Adjustment Factor : [AdjFactor]
        summary
          gap 6
          row left | Pass-By Trips are those before internal capture.
    )" + Footer("[Page#]"));
}

ReportLayout frxNote() {
    return ReportLayout::Parse(kPortrait + R"(
        pageheader
          columns 15l 70c 15r
          row | | {bold size=12} Project Notes | Page [Page#]
        header
          columns 10l 60l 18r 12r
          row | | | Open Date : | [OpenDate]
          row | Project : | [ProjectName] | Analysis Date : | [AnalysisDate]
          rule
        master frxNoteData
          gap 8
          columns 13l 37l 13l 37l
          row | {bold} Note Type : | [RecType] | {bold} Alternative : | [AlternativeName]
          row | {bold} Phase : | [PhaseName] | {bold} Land Use : | [LandUseName]
          row left frame | [NoteText]
    )" + Footer());
}

ReportLayout frxIntCapture() {
    return ReportLayout::Parse(
        kPortrait + Title("Internal Capture Report - [ReportName]", {"[Title]"}) + kProjectLines +
        CaptureBlock("AM", "frxIntCaptureDS1") + CaptureBlock("PM", "frxIntCaptureDS2") + Footer());
}

ReportLayout frxICReport() {
    return ReportLayout::Parse(kPortrait + Title("Internal Trip Capture Rates", {"[Source]"}) +
                               kProjectLines + Matrix("FROM", "TO", "frxDBDataset1") +
                               Matrix("TO", "FROM", "frxDBDataset2") + Footer("[Page#]"));
}

ReportLayout frxDrive1() {
    return ReportLayout::Parse(kPortrait + R"(
        pageheader
          row bold center size=12 | [Title1]
          row center | [Title2]
          columns 13l 57l 18r 12r
          row | Project : | [ProjectName] | Open Date : | [OpenDate]
          row | Alternative : | [Alternative] | Analysis Date : | [AnalysisDate]
          rule
        columnheader
          columns 13l 47l 10c 10c 10c 10c
          row bold underline | | | % In | % Out | Trips In | Trips Out
        master frxDBDataset1
          gap 8
          row | Name : | {bold span=5} [DrivewayName]
          row | Description : | {span=5} [Description]
        detail frxDBDataset2 link=DrivewayID
          row | | [Name] | [PctIn] | [PctOut] | [TripsIn] | [TripsOut]
        master Shares
          gap 3
          row left ink=#c00000 | [Name]: [Text]
    )" + Footer());
}

ReportLayout frxProxOccReport() {
    return ReportLayout::Parse(
        kPortrait + Title("Internal Capture Proximity & Vehicle Occupancy Report", {"[Scope]"}) +
        kProjectLines + R"(
        header
          gap 12
          row bold center size=10 | Proximity
          columns 50l 25c 25c
          row bold frame fill=#e6e6e6 | Group Connections | Distance | Factor
        master frxDBDataset2
          row frame | [Name] | [Distance] | [Factor]
        header
          gap 16
          row bold center size=10 | Vehicle Occupancy
          columns 50l 50c
          row bold frame fill=#e6e6e6 | Description | Persons Per Vehicle
        master frxDBDataset1
          row frame | [Name] | [Occupancy]
    )" + Footer("[Page#]"));
}

ReportLayout frxCustom(int columns) {
    return ReportLayout::Parse(Summary(columns).Text());
}

} // namespace harbek

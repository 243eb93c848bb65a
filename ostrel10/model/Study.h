#pragma once
#include "Intersection.h"
#include <filesystem>

namespace ostrel {

enum SIM_OstrelModeEnum : int32_t { kFederal2003 = 1, kCalifornia2012 = 2, kFederal2009 = 3 };
struct StandardName {
    SIM_OstrelModeEnum mode;
    const char* name;
};
constexpr StandardName kStandardNames[] = {{kFederal2003, "Federal 2003"},
                                           {kCalifornia2012, "California 2012"},
                                           {kFederal2009, "Federal 2009"}};

// The root of a study file. Changes below it are recorded for undo.
class Study : public DomainObject {
public:
    Study();
    ~Study() override;

    IntProperty studyID;
    DateTimeProperty date{0};
    IntProperty MUTCDMode{kFederal2003};
    StringProperty reportHeader, reportFooter;
    CollectionOf<Intersection> intersections;
    BoolProperty printPageNumber{1};

    Intersection* FindIntersection(int32_t id) const;
    std::vector<int32_t> GetSortedIntersectionIds() const;
    void UpdateLaneTotals();
};

// The study file, ".swn".
// EInOutError, XMLPersistLoadError
std::shared_ptr<Study> LoadStudy(const std::filesystem::path& file);
std::string StudyText(const Study& study); // what GzFile packs
// empty, or why the old file still stands
std::string SaveStudy(const Study& study, const std::filesystem::path& file);

} // namespace ostrel

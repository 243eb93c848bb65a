#include "Study.h"
#include "GzFile.h"
#include "ObjectFactory.h"
#include "StudyXml.h"
#include "UndoManager.h"

namespace ostrel {
namespace {

template <typename T> std::shared_ptr<DomainObject> Make() {
    return std::make_shared<T>();
}

void RegisterClasses(ObjectFactory& factory) {
    if (factory.Knows("Study")) return;
    factory.Register("Study", Make<Study>);
    factory.Register("Intersection", Make<Intersection>);
    factory.Register("Approach", Make<Approach>);
    factory.Register("Delay", Make<Delay>);
    factory.Register("UnitVolume", Make<UnitVolume>);
    factory.Register("Gap", Make<Gap>);
}

} // namespace

Study::Study() : DomainObject("Study") {
    keepsHistory = true;
    Register("studyID", studyID,
             {{"date", date},
              {"MUTCDMode", MUTCDMode},
              {"reportHeader", reportHeader},
              {"reportFooter", reportFooter},
              {"intersections", intersections},
              {"printPageNumber", printPageNumber}});
}

Study::~Study() {
    GetUndoManager().Forget(*this);
}

Intersection* Study::FindIntersection(int32_t id) const {
    return intersections.FindIf(
        [&](const Intersection& intersection) { return intersection.id.Equals(id); });
}

std::vector<int32_t> Study::GetSortedIntersectionIds() const {
    std::vector<int32_t> ids;
    for (const Intersection& intersection : intersections) ids.push_back(intersection.id.value);
    std::ranges::sort(ids);
    return ids;
}

void Study::UpdateLaneTotals() {
    for (Intersection& intersection : intersections) intersection.UpdateLaneTotals();
}

std::shared_ptr<Study> LoadStudy(const std::filesystem::path& file) {
    RegisterClasses(GetObjectFactory());
    const auto study = std::dynamic_pointer_cast<Study>(StudyXmlReader::Load(GzFile::Read(file)));
    if (!study) throw XMLPersistLoadError("The file holds no study");
    study->UpdateLaneTotals();
    return study;
}

std::string StudyText(const Study& study) {
    std::string text;
    StudyXmlWriter::WriteObject(study, text);
    return text;
}

std::string SaveStudy(const Study& study, const std::filesystem::path& file) {
    return GzFile::Write(file, StudyText(study));
}

} // namespace ostrel

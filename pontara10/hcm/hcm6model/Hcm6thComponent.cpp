#include "Hcm6thComponent.h"
#include "Hcm6thObject.h"
#include "HcmEngines.h"
#include "JsonText.h"
#include "NemaMovements.h"
#include "SignalFieldCopy.h"
#include "SignalReading.h"
#include <charconv>
#include <utility>

namespace {

CoHCM6thInterface::Factory& RegisteredFactory() {
    static CoHCM6thInterface::Factory factory;
    return factory;
}

#define COPY_KEY(type, name, dimensions) CopyAnalysed(to.name, from.name);

void FillRecord(T_HCM_SIGNAL_IN& to, const T_HCM6th_SIGNAL_IN& from) {
    HCM_SIGNAL_KEYS(COPY_KEY, HCM_KEY_IGNORED, COPY_KEY, HCM_KEY_IGNORED)
    to.MultiPeriod = 0; // the document's one period has volumes; to the engine, periods mean counts
    to.FollowUpLeftTurnGap_shrd = kSharedLaneFollowUpTime;
}

void TakeResults(T_HCM6th_SIGNAL_IN& to, const T_HCM_SIGNAL_IN& from) {
    const int periods = to.MultiPeriod;
    const float percentile = to.QueLengthPercent;
    HCM_SIGNAL_KEYS(COPY_KEY, HCM_KEY_IGNORED, COPY_KEY, HCM_KEY_IGNORED)
    to.MultiPeriod = periods;
    to.QueLengthPercent = percentile;
}

#undef COPY_KEY

void AddUnsignalisedMovements(T_HCM6th_SIGNAL_IN& document) {
    for (const int k : kLocalApproaches) {
        float &delay = document.IntApproachDelay[1][ThruMovement(k)],
              &volume = document.IntApproachVolume[1][ThruMovement(k)];
        for (const int movement : {LeftMovement(k), ThruMovement(k), RightMovement(k)}) {
            const float passing = document.IntUnsigVolumeN[1][movement];
            if (passing <= 0) continue;
            delay = (delay * volume + document.IntUnsigDelayN[1][movement] * passing) /
                    (volume + passing);
            volume += passing;
        }
    }
}

template <typename Action> void ForEachReal(T_HCM6th_SIGNAL_IN& document, Action action) {
    for (const FieldDescription& field : T_HCM6th_SIGNAL_IN::Description().fields)
        if (field.elementKind == tkFloat)
            std::for_each_n(static_cast<float*>(field.address(&document)), field.Count(), action);
}

// False for a result that is not finite.
bool FillInResults(T_HCM6th_SIGNAL_IN& document) {
    const auto record = std::make_unique<T_HCM_SIGNAL_IN>();
    FillRecord(*record, document);
    if (ProgramHcmEngines().signalized2010(record.get()) == kEngineFailed)
        throw Hcm6thComponentError(
            "The HCM 6th computation refused the iterations, phases or movements of the document.");
    TakeResults(document, *record);
    AddUnsignalisedMovements(document);
    bool finite = true;
    ForEachReal(document, [&](float value) { finite = finite && std::isfinite(value); });
    return finite;
}

// What AppendJsonDecimal makes of it: hundredths, and 0 for what is not finite.
float AsInRequest(float value) {
    constexpr float kOnlyWholeNumbers = 1 << 24; // from here on
    if (!std::isfinite(value)) return 0;
    if (std::abs(value) >= kOnlyWholeNumbers) return value;
    return static_cast<float>(std::round(double{value} * 100) / 100) + 0.0F;
}

// With all its digits: delays are summed and rated afterwards.
void AppendResult(std::string& json, float value) {
    if (value == 0) return AppendJsonDecimal(json, 0);
    char digits[32];
    json.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

std::string Answer(T_HCM6th_SIGNAL_IN& document) {
    std::string json = "{";
    for (const FieldDescription& field : T_HCM6th_SIGNAL_IN::Description().fields) {
        const void* values = field.address(&document);
        const auto element = [&](int index) {
            if (field.elementKind == tkFloat)
                AppendResult(json, static_cast<const float*>(values)[index]);
            else if (field.elementKind == tkInteger)
                AppendJsonInteger(json, static_cast<const int32_t*>(values)[index]);
            else
                AppendJsonString(json, static_cast<const std::string*>(values)[index]);
        };
        json.append(json.size() > 1 ? ",\r\n\"" : "\r\n\"").append(field.name).append("\": ");
        if (field.dimensions == 0)
            element(0);
        else
            AppendJsonArray(json, field.lengths.data(), field.dimensions, ",", element);
    }
    return json += "\r\n}";
}

} // namespace

std::string EngineHcm6thComponent::ComputeJSON(std::string_view request) {
    const auto document = std::make_unique<THCM6thParameters>();
    if (!document->FromJSON(request))
        throw Hcm6thComponentError("The HCM 6th computation was given no whole document.");
    return FillInResults(*document) ? Answer(*document) : std::string();
}

bool ComputeHcm6thInPlace(T_HCM6th_SIGNAL_IN& document) {
    ForEachReal(document, [](float& value) { value = AsInRequest(value); });
    if (!FillInResults(document)) return false;
    ForEachReal(document, [](float& value) { value += 0.0F; }); // a text knows no -0
    return true;
}

std::unique_ptr<_HCM6thInterface> CoHCM6thInterface::Create() {
    return RegisteredFactory() ? RegisteredFactory()() : std::make_unique<EngineHcm6thComponent>();
}

CoHCM6thInterface::Factory CoHCM6thInterface::Register(Factory factory) {
    return std::exchange(RegisteredFactory(), std::move(factory));
}

bool CoHCM6thInterface::IsReplaced() {
    return static_cast<bool>(RegisteredFactory());
}

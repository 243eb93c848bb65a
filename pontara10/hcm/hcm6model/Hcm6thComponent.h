#pragma once
#include "Errors.h"
#include <functional>
#include <memory>
#include <string>
#include <string_view>

struct T_HCM6th_SIGNAL_IN;

// The component that computes a signal by the HCM 6th edition: it takes the document of
// SignalKeys.h and answers it with the results filled in. See docs/hcm6th-document.md.

PON_ERROR_CLASS(Hcm6thComponentError, TPonError);

class _HCM6thInterface {
public:
    virtual ~_HCM6thInterface() = default;
    virtual std::string ComputeJSON(std::string_view request) = 0; // throws when it can't
};

// Our own component. The 6th edition kept the method of 2010 and changed its saturation flows,
// which arrive here worked out; so it computes with the HCM 2010 engine, and adds the movements
// that pass the signal to the delays of their approaches. JSON has no word for a result that is not
// finite: then the answer is empty, which fails the analysis as it does in 2010.
class EngineHcm6thComponent : public _HCM6thInterface {
public:
    std::string ComputeJSON(std::string_view request) override;
};

// The same without the texts, which take as long as the computation: the document holds afterwards
// what the answer would give it. False where that is empty. Several threads may compute at once.
bool ComputeHcm6thInPlace(T_HCM6th_SIGNAL_IN& document);

struct CoHCM6thInterface {
    using Factory = std::function<std::unique_ptr<_HCM6thInterface>()>;

    static std::unique_ptr<_HCM6thInterface> Create();
    static Factory Register(Factory factory); // empty: our own component; answers the former one
    static bool IsReplaced();                 // by one that may only know texts
};

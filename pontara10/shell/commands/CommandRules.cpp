#include "CommandRules.h"

bool Holds(When rule, const CommandContext& now) {
    switch (rule) {
    case When::Always: return true;
    case When::Map: return now.map;
    case When::MapInFront: return now.map && now.mapInFront;
    case When::Printable: return now.printable;
    case When::AnyNode: return now.AnyNode();
    case When::Deletable: return now.map && (now.AnyNode() || now.several);
    case When::Working: return now.Working();
    case When::WorkingSignal: return now.Working() && now.signal;
    case When::WorkingUnsignalized: return now.Working() && now.unsignalized;
    case When::WorkingHcm: return now.Working() && now.hcm;
    case When::WorkingOrArterial: return now.Working() || now.arterial;
    case When::Intersection: return now.intersection;
    case When::Signal: return now.intersection && now.signal;
    case When::Named: return now.named;
    case When::CanUndo: return now.canUndo;
    case When::CanRedo: return now.canRedo;
    }
    return false;
}

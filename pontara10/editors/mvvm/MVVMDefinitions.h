#pragma once
#include "EnumSet.h"
#include <functional>
#include <memory>
#include <string>
#include <variant>

class TModelBase;
class TViewFormBase;
class TViewModelBase;

// The newer windows come in three: a model holds data and computes, a view-model holds the state of
// one screen, a view shows it. These tables say which belong together.

enum eModelID : uint8_t { mdlATMSIntegration, mdlHCM6th, mdlNetwork };
enum eViewModelID : uint8_t { vmATMSImport, vmATMSExport, vmHCM6th, vmATMSManage };
enum eViewId : uint8_t { vHCM6th, vATMSImport, vATMSExport, vATMSManage };
enum eViewPosition : uint8_t { vpRight }; // over the right side of the working windows

using TUIChanges = EnumSet<eModelID, uint8_t>;
using TUpdateUICallback = std::function<void()>;
using TUpdateView = std::function<void()>;
using ViewParameter = std::variant<std::monostate, int32_t, std::string>;

struct TModelDef {
    eModelID ModelID;
    std::function<std::unique_ptr<TModelBase>()> ModelClass{};
    // in place of the class, for a model that exists once
    std::function<TModelBase&()> GetSingletonObject{};
    EnumSet<eModelID> ModelIDs{}; // those that it requires

    bool IsSingleton() const { return GetSingletonObject != nullptr; }
};

struct TViewModelDef {
    eViewModelID ViewModelID;
    std::function<std::unique_ptr<TViewModelBase>()> ViewModelClass;
    EnumSet<eModelID> ModelIDs{};
};

struct TViewDef {
    eViewId ViewID;
    // none for a working window, which the main window makes
    std::function<std::unique_ptr<TViewFormBase>()> ViewClass;
    eViewModelID ViewModelID;
    std::string ViewName;
};

#include "Session.h"

namespace ostrel {

Session& CurrentSession() {
    static Session session;
    return session;
}

UndoManager& GetUndoManager() {
    return CurrentSession().undoManager;
}

ObjectFactory& GetObjectFactory() {
    return CurrentSession().objectFactory;
}

} // namespace ostrel

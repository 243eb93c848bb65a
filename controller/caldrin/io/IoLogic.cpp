#include "io/FieldIo.h"
#include "io/IoFunctions.h"

namespace caldrin {
namespace {

enum LogicFlag : uint8_t {
    kOperatorBits = 0x0F,
    logicOutput = 1 << 5,
    kOperandIsOutput = 1 << 6,
    kInverted = 1 << 7
};
enum LogicOperator { kAnd = 1, kOr, kXor, kNand, kNor, kEquals };
enum LogicTimerMode { kOnDelay, kOffExtend, kDelayAndExtend };

bool Operand(Working& work, unsigned code, uint8_t flags) {
    const bool value =
        flags & kOperandIsOutput ? OutputOn(work, code) : InputByte(work.io, code) != 0;
    return value != bool(flags & kInverted);
}

bool Combine(bool a, int logicOperator, bool b) {
    switch (logicOperator) {
    case kAnd: return a && b;
    case kOr: return a || b;
    case kXor: return a != b;
    case kNand: return !(a && b);
    case kNor: return !(a || b);
    case kEquals: return a == b;
    default: return false;
    }
}

bool Evaluate(Working& work, const IoLogicRecord& record) {
    bool value = Operand(work, record.logicSource1, record.logicFlags);
    for (const auto& [code, op] : {std::pair{record.logicSource2, record.logicOp2},
                                   {record.logicSource3, record.logicOp3}}) {
        if (!code || !(op & kOperatorBits)) break;
        value = Combine(value, op & kOperatorBits, Operand(work, code, op));
    }
    return value;
}

void StartTimersOnEdge(IoLogicState& state, const IoLogicRecord& record) {
    if (std::exchange(state.logicResultPrev, state.logicResult) == state.logicResult) return;
    const int mode = record.logicTimerMode & 0x0F;
    const uint16_t tenths = record.logicTime * 10;
    if (state.logicResult) {
        if (mode == kOnDelay || mode == kDelayAndExtend) state.logicDelay = tenths;
        state.logicExtend = 0;
    } else {
        if (mode == kOffExtend || mode == kDelayAndExtend) state.logicExtend = tenths;
        if (mode != kDelayAndExtend) state.logicDelay = 0;
    }
}

bool TimedResult(const IoLogicState& state) {
    return !state.logicDelay && (state.logicExtend || state.logicResult);
}

} // namespace

void EvaluateIoLogic(Controller& c) {
    IoLogicState* state = c.work.io.logic;
    for (const IoLogicRecord& record : c.db.ioLogicTable) {
        CountDown(state->logicDelay);
        CountDown(state->logicExtend);
        if (record.logicTarget && record.logicSource1) {
            state->logicResult = Evaluate(c.work, record);
            StartTimersOnEdge(*state, record);
            if (!(record.logicFlags & logicOutput))
                InputByte(c.work.io, record.logicTarget) = TimedResult(*state);
        }
        ++state;
    }
}

void ApplyIoLogicOutputs(Controller& c) {
    for (size_t index = 0; index < std::size(c.db.ioLogicTable); ++index) {
        const IoLogicRecord& record = c.db.ioLogicTable[index];
        if (!(record.logicFlags & logicOutput) || !record.logicSource1) continue;
        if (uint8_t* drive = OutputByte(c.work, record.logicTarget))
            *drive = TimedResult(c.work.io.logic[index]);
    }
}

void ClearIoLogicState(FieldIoState& io) {
    Clear(io.logic);
    std::fill_n(io.input + kInLogic, std::size(io.logic), 0);
    io.input[kInFalse] = 0;
    io.input[kInTrue] = 1;
}

} // namespace caldrin

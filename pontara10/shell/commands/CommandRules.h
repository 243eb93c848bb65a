#pragma once
#include <cstdint>

// What the editor shows and what is selected, as far as commands depend on it.
struct CommandContext {
    bool map = false, mapInFront = false, printable = false;
    bool node = false; // alone, without an approach
    bool approach = false, several = false, arterial = false;
    bool intersection = false; // a node alone that is an intersection
    // of the node, with or without an approach
    bool signal = false, unsignalized = false, hcm = false;
    bool named = false; // the network has a file
    bool canUndo = false, canRedo = false;

    bool AnyNode() const { return node || approach; }
    bool Working() const { return approach || intersection; }
};

// When a command can be used.
enum class When : uint8_t {
    Always, // or as its own code allows it
    Map,
    MapInFront,
    Printable,
    AnyNode,
    Deletable,
    Working, // an intersection, or any node's approach
    WorkingSignal,
    WorkingUnsignalized,
    WorkingHcm,
    WorkingOrArterial,
    Intersection, // without an approach
    Signal,       // likewise
    Named,
    CanUndo,
    CanRedo,
};

bool Holds(When rule, const CommandContext& now);

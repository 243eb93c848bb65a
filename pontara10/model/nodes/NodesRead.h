#pragma once
#include "LookupRecord.h"
#include <array>
#include <cstdint>
#include <vector>

// When each node has changed last, come or gone, counted in such changes.
class NodeChanges {
public:
    void Note(int id) { latest.at(static_cast<std::size_t>(id)) = ++count; }

private:
    friend class NodesRead;
    std::array<uint64_t, LookupRecord::kHighest + 1> latest{};
    uint64_t count = 0;
};

// The nodes for which a calculation has asked the network, also those that there were none of. Its
// result holds until one of them changes, comes or goes.
class NodesRead {
public:
    void Take(const LookupRecord& record, const NodeChanges& changes) {
        ids = record.Numbers();
        Confirm(changes);
    }
    // What has changed until now was known to the calculation.
    void Confirm(const NodeChanges& changes) { known = changes.count; }
    bool IsOutdated(const NodeChanges& changes) const; // also before there is any

private:
    std::vector<int16_t> ids;
    uint64_t known = 0;
};

// A calculation from here to the end of the block.
class NodeReader {
public:
    NodeReader(NodesRead& a_list, const NodeChanges& a_changes)
        : list(a_list), changes(a_changes) {}
    ~NodeReader() { list.Take(record, changes); }
    NodeReader(const NodeReader&) = delete;
    NodeReader& operator=(const NodeReader&) = delete;

private:
    NodesRead& list;
    const NodeChanges& changes;
    LookupRecord record;
};

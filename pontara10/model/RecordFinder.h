#pragma once
#include "PonBaseUnit.h"
#include "PonBufferedFile.h"

// Goes from record to record. Where a damaged one is in the way it finds the next whole one, by
// what the headers of a file have in common: a known type with the size that all records of this
// type have.
class RecordFinder {
public:
    explicit RecordFinder(RecordReader& records);

    bool Next(RecordHeader& header); // false at the file's end
    // After a record was read: whether the file ended within its block.
    bool IsCutShort() const { return file.Tell() < blockEnd; }

private:
    bool ReadAt(int position, RecordHeader& header);
    bool Fits(const RecordHeader& header, int position);
    bool IsFollowedByRecord(int position);
    bool IsFollowedByText(int position);
    bool Accept(const RecordHeader& header, int position);
    bool Search(int position, RecordHeader& header);

    RecordReader& reader;
    DBufferedFile& file;
    IndexedArray<int, OT_NET, OT_DETECT_TEMPLATE> sizes; // 0: not seen so far
    bool first = true;
    int blockEnd, textEnd; // of the record that was read last
};

#pragma once
#include "AllWaySupport.h"
#include "ResultRow.h"

// The results of an all-way stop. Columns point into the computed record.

using AwscApproach = HCM6thApproachInformation;

// The results of an approach stand under the first of its movements; null under the others.
const AwscApproach* AwscApproachUnder(const HCM6th_AWSC_IN& record, int approach, int movement);
ResultRows<AwscApproach> AwscApproachRows();

struct AwscLane {
    const AwscApproach& approach;
    const AWSCLaneRecord& lane;
    std::string name; // "EBLn1"
};
std::vector<AwscLane> AwscLaneColumns(const HCM6th_AWSC_IN& record);
ResultRows<AwscLane> AwscLaneCells();

template <class E>
constexpr const char* kNoAllWayMovements =
    E::is6th ? "No movement information to run AWSC HCM 6th Edition methodology."
             : "No movement information to compute AWSC HCM 2010";

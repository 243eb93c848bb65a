#pragma once
#include "HcmEditions.h"

class TCNode;
class TReportWriter;

// The sections of HCM 2010 and of the 6th edition. Each runs its analysis afresh, for a node
// of its kind.

// HcmSections_Signal.cpp
template <class E> void DoCreateReportSignalizedSummary(TReportWriter& writer, TCNode& node);
template <class E> void DoCreateReportSignalizedDetail(TReportWriter& writer, TCNode& node);

// HcmSections_Stop.cpp
template <class E> void DoCreateReportAWSC(TReportWriter& writer, TCNode& node);
template <class E> void DoCreateReportTWSC(TReportWriter& writer, TCNode& node);
template <class E> void DoCreateReportTWSCPed(TReportWriter& writer, TCNode& node);

// HcmSections_Legs.cpp
template <class E> void DoCreateReportPed(TReportWriter& writer, TCNode& node);
template <class E> void DoCreateReportBicycle(TReportWriter& writer, TCNode& node);
template <class E> void DoCreateReportRoundabout(TReportWriter& writer, TCNode& node);

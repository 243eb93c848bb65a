#pragma once
#include "host/ControllerInstance.h"

// The logs and reports that a central system fetches: it asks for a buffer's place and count, reads
// it through the memory window, and acknowledges it.
namespace caldrin {

void InitUploadDirectory(RemoteState& remote);
UploadBuffer& DescribeUpload(Controller& c, UploadNumber number); // with its count as it is now
void EmptyUpload(Controller& c, UploadNumber number);

void OfferVolumeOccupancyReport(Controller& c); // when a period has ended
void OfferUploadRecord(CircularBuffer& buffer, ConstBytes record);
// takes out what fits, and answers its count
size_t ReadUploadBuffer(CircularBuffer& buffer, Bytes destination);

} // namespace caldrin

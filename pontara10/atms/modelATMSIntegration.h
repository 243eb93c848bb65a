#pragma once
#include "Dates.h"
#include "FolderExchange.h"
#include "PonModelBase.h"
#include "StagedTiming.h"
#include <optional>

// Texts are in the files' code page.
struct ExchangeFile {
    enum Status { New, Seen, Imported };

    std::string Display() const { return ATMSControllerID + ": " + IntersectionName; }
    bool IsOwn() const { return uploadedBy == "Pontara"; } // such a file can't be imported
    int ControllerNumber() const;                          // 0 for what is none

    std::string FileGUID, BucketGUID, ATMSControllerID, IntersectionName, NoteInfo, uploadedBy;
    TDateTime uploadedOn = 0;
    Status status = New;
};

struct ExchangeFolder {
    std::string BucketGUID, AgencyID, AgencyName;
};

// The editor's side of the timing exchange. An object serves one thread; only validation, import
// and upload need the network, which is its required model.
class TATMSIntegration : public TModelBase {
public:
    explicit TATMSIntegration(std::unique_ptr<IKvIntegration> service = OpenFolderExchange());
    bool Init(bool aShowErrors) override;

    std::vector<ExchangeFolder> GetBuckets(); // that the user has subscribed to
    std::vector<ExchangeFile> GetFiles(const std::string& bucketGuid); // the newest first
    bool SubscribeToBucket(const std::string& aSubscriptionKey);
    bool UnsubscribeFromBucket(const std::string& bucketGuid);
    bool GetNewFilesAvailable();
    void SetFilesViewed(const std::string& aFilterByBucketGUID); // empty: of all folders

    std::string GetDefaultFullName();
    void SetDefaultFullName(const std::string& aFullName);
    bool GetNotificationsActive();
    void SetNotificationsActive(bool Value);
    std::string DefaultBucket();
    void SetDefaultBucket(const std::string& Value);

    std::string GetNodeIntersectionLabel(int aNodeID) const; // "3: Oak & Main"
    std::string GetPatternLabelFromNetwork() const;

    // Stages the pattern that the file's controller runs at that time, and changes nothing.
    IntegrationResults ValidateTimingData(const ExchangeFile& file, TDateTime dateTime,
                                          int aNodeId);
    // what is staged, in one step; tells how it went
    std::string ImportStagingData(const ExchangeFile& file, int aNodeId);
    IntegrationResults UploadIntersection(int aIntersectionNumber,
                                          const std::string& PontaraPatternLabel,
                                          const std::string& pontaraNotes,
                                          const std::string& aBucketGuid);

    std::optional<TATMSStaging> FATMSStaging; // of the last validation, if that could read it

private:
    std::unique_ptr<IKvIntegration> fIntegration;
    TSNetwork* FNetwork = nullptr;
};

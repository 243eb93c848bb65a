#pragma once
#include <string>

// The service through which timings are exchanged with a central traffic management system. Users
// subscribe to its folders
// ("buckets"); each file there holds the timing of one controller. Both are named by GUIDs. Texts
// are UTF-8; a failure of the service itself is an exception. An object serves one thread.
class IKvIntegration {
public:
    virtual ~IKvIntegration() = default;

    virtual void Init(const std::string& configurationFile) = 0; // once, before all else

    // GUID|agency id|agency name|department, a backquote between two folders
    virtual std::string GetBuckets() = 0;
    virtual bool SubscribeToBucket(const std::string& key, const std::string& fullName) = 0;
    virtual bool UnsubscribeFromBucket(const std::string& bucket) = 0;
    virtual std::string GetNameFromBucket(const std::string& bucket) = 0;
    // a JSON object each, a backquote between two
    virtual std::string GetFiles(const std::string& bucket) = 0;
    // their GUIDs, with commas
    virtual std::string GetFilesForBucket(const std::string& bucket) = 0;
    virtual std::string GetAllFileGuids() = 0;

    struct Upload {
        std::string staging, intersectionName, intersectionNumber, patternLabel, notes, bucket,
            controllerId;
    };
    // what is wrong; empty: it is stored
    virtual std::string UploadIntersection(const Upload& upload) = 0;

    // The pattern that a controller runs at a moment, "mm/dd/yyyy hh:nn:ss" with any separators.
    struct Pattern {
        std::string file, bucket, dateTime;
    };
    // what is wrong, with commas; empty: nothing
    virtual std::string ValidateTimingData(const Pattern& pattern) = 0;
    // JSON, the pattern's splits in the first row
    virtual std::string GetStagingData(const Pattern& pattern) = 0;

    virtual std::string GetDefaultFullName() = 0;
    virtual void SetDefaultFullName(const std::string& name) = 0;
    virtual bool GetNotificationsActive() = 0;
    virtual void SetNotificationsActive(bool active) = 0;
    virtual std::string GetLastBucketFromRegistry() = 0;
    virtual void SetLastBucketToRegistry(const std::string& bucket) = 0;
};

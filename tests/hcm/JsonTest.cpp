#include "ScriptedPrompts.h"
#include "Serializer.h"
#include "ValueJson.h"
#include <gmock/gmock.h>
#include <limits>

using testing::ElementsAre;

namespace {

struct Sample {
    int32_t count = -3;
    float share = 0.125F;
    std::string name = "a \"b\"\\\t\xE9";
    float table[2][2] = {{1, 2}, {3, 4.5F}};
    void* pointer = nullptr;
    bool flag = false;
    int32_t last = 0;
};

#define FIELD(name) DescribeField<Sample, &Sample::name>(#name)
constexpr FieldDescription kSampleFields[] = {FIELD(count), FIELD(share),   FIELD(name),
                                              FIELD(table), FIELD(pointer), FIELD(flag),
                                              FIELD(last)};
constexpr ClassDescription kWritable{"Sample", std::span(kSampleFields).first(5)};

} // namespace

TEST(Json, RealsHaveOneOrTwoDecimals) {
    const std::pair<double, const char*> cases[] = {
        {2, "2.0"},
        {0.125, "0.13"},
        {-0.125, "-0.13"},
        {1.234, "1.23"},
        {1899.996, "1900.0"},
        {-0.004, "0.0"},
        {0.05, "0.05"},
        {1e17, "100000000000000000.0"},
        {std::numeric_limits<double>::quiet_NaN(), "0.0"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(ValueToJSON(&value, "", jtDouble), text);
}

TEST(Json, ArraysAreReadInTheOrderOfTheText) {
    const int16_t written[2][2] = {{1, 2}, {3, -4}};
    EXPECT_EQ(ValueToJSON(written, "2,2", jtInt16), "[\r\n[\r\n1,2\r\n],[\r\n3,-4\r\n]\r\n]");

    const JsonValue object =
        ParseJsonObject(
            R"({"a": [[5], null, [[7, 8, 9]]], "a": 0, "none": null, "bad": [1, "abc", 3], "wide": 40000})")
            .object;
    int32_t read[5] = {-1, -1, -1, -1, -1};
    JSONToValue(read, "a", "2,2", object, jtInt32);
    for (const char* key : {"A", "none"}) JSONToValue(read, key, "", object, jtInt32);
    JSONToValue(read, "wide", "4", object, jtInt32);
    EXPECT_THAT(read, ElementsAre(5, 0, 7, 8, -1));

    EXPECT_THROW(JSONToValue(read, "bad", "4", object, jtInt32), JsonConversionError);
    EXPECT_THAT(read, ElementsAre(1, 0, 7, 8, -1));
    EXPECT_THROW(JSONToValue(read, "wide", "", object, jtInt16), JsonConversionError);
}

TEST(Json, AFaultyTextKeepsTheMembersBeforeTheFault) {
    const std::string whole = R"({"a": -1.5e2, "b": ["\u00e9\n", {"c": true}], "d": 12,})";
    const JsonDocument document = ParseJsonObject(whole);
    ASSERT_TRUE(document.complete);
    EXPECT_EQ(document.object.Find("a")->text, "-1.5e2");
    EXPECT_EQ(document.object.Find("b")->items[0].text, "\xE9\n");

    for (std::size_t length = 0; length < whole.size(); ++length) {
        const JsonDocument cut = ParseJsonObject(whole.substr(0, length));
        EXPECT_FALSE(cut.complete) << length;
        EXPECT_EQ(cut.object.Find("a") != nullptr, length > whole.find(',')) << length;
        EXPECT_EQ(cut.object.Find("d") != nullptr, length > whole.rfind(',')) << length;
    }
    EXPECT_FALSE(ParseJsonObject("{} x").complete);
    EXPECT_FALSE(ParseJsonObject("{\"a\":" + std::string(100000, '[')).complete);
}

TEST(JsonSerializer, WritesTheObjectAsItWasAttached) {
    Sample sample;
    const TJSONSerializer serializer(&sample, kWritable);
    sample.count = 1;
    const std::string text = serializer.DoSerializeObject();
    EXPECT_EQ(text, "{\r\n  \"count\": -3,\r\n  \"share\": 0.13,\r\n  \"name\": \"a "
                    "\\\"b\\\"\\\\\\t\xC3\xA9\",\r\n"
                    "  \"table\": [\r\n[\r\n1.0,2.0\r\n],\r\n[\r\n3.0,4.5\r\n]\r\n]\r\n}");

    Sample other{.count = 0, .name = ""};
    EXPECT_TRUE(TJSONSerializer(&other, kWritable).DoDeSerializeObject(text));
    EXPECT_EQ(other.name, sample.name);
    EXPECT_EQ(other.count, -3);
}

TEST(JsonSerializer, ReadsLeniently) {
    Sample sample;
    TJSONSerializer serializer(&sample, kWritable);
    serializer.DoDeSerializeObject(
        R"({"count": "12", "share": "abc", "name": null, "Table": [9], "table": [5, [null, 7]]})");
    EXPECT_EQ(sample.count, 12);
    EXPECT_EQ(sample.share, 0);
    EXPECT_EQ(sample.name, Sample().name);
    EXPECT_THAT(sample.table, ElementsAre(ElementsAre(5, 0), ElementsAre(7, 4.5)));

    EXPECT_THAT(
        [&] { serializer.DoDeSerializeObject(R"({"count": 12.0, "table": [1, 1, 1, 1, 1]})"); },
        testing::ThrowsMessage<TPonError>(testing::StrEq(" Array Element out of Range : 4")));
    EXPECT_EQ(sample.count, 0);
    EXPECT_EQ(sample.table[0][0], 5);
}

TEST(JsonSerializer, AFieldOfAnotherKindEndsTheList) {
    ScriptedPrompts prompts{{mrOk}};
    Sample sample;
    const TJSONSerializer serializer(&sample, {"Sample", kSampleFields});
    EXPECT_THAT(prompts.asked, ElementsAre("Exception in DoGetFieldListFromRTTI: Unsupported RTTI "
                                           "Type (char) in Object Sample, Field: flag"));
    EXPECT_EQ(serializer.fJSFieldList.IndexOfFieldByName("table"), 3);
    EXPECT_EQ(serializer.fJSFieldList.IndexOfFieldByName("last"), -1);
}

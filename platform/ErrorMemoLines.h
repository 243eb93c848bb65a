#pragma once
#include <string>
#include <vector>

// What a check of the network has found, as the lines of the error window: "Error<tab>Nd. 12<tab>
// text". Tips and infos are numbered since the last Clear.
class ErrorMemoLines {
public:
    void Clear();
    // node 0: the whole network
    void Add(const std::string& type, int node, const std::string& text);
    // Fatal, Error, Warning, Volumes, Info, Tip, others; equal ones keep their order
    void SortByType();
    void SortByNode(); // lines without a node come last
    int Count() const { return static_cast<int>(lines.size()); }
    std::string Text(int line) const { return lines.at(line).text; }
    int Node(int line) const { return lines.at(line).node; }

private:
    struct Line {
        int order, number, node;
        std::string text;
    };
    std::vector<Line> lines;
    int infos = 0, tips = 0;
};

#pragma once
#include "ModelRenderers.h"

namespace orvik {

// The models that can be placed, by category, and one category's picture: a row of square cells. It
// has a scene and a catalogue of its own.
class ModelStrip {
public:
    ModelStrip();

    void ListModels();
    bool SyncCustomModels(); // true when the document's have changed
    // shows and selects it; false when it can't be read
    bool AddCustomModel(const std::string& file);

    std::vector<std::string> Categories() const; // sorted
    const std::string& Category() const { return category; }
    void ChooseCategory(const std::string& name);
    int Count() const { return int(Shown().size()); }
    std::string Label(int index) const;

    void SelectIndex(int index);
    Scenery* Selected() const { return Count() > 0 ? Shown()[selected].object.get() : nullptr; }
    void ScrollToIndex(int index) { fraction = Count() > 0 ? double(index) / Count() : 0; }
    void ScrollBy(double cells);

    // With the context current
    void Draw(QSize size);
    bool Pick(QSize size, QPoint point); // selects the model there

    Scene scene;
    double fraction = 0; // of the row that lies left of the middle

private:
    struct Entry {
        std::unique_ptr<SceneryRenderer> renderer;
        std::unique_ptr<Scenery> object;
    };
    using CategoryTable = std::map<std::string, std::vector<Entry>>;

    const std::vector<Entry>& EntriesOf(const std::string& name) const;
    const std::vector<Entry>& Shown() const { return EntriesOf(category); }
    std::optional<int> IndexOfCustom(const std::string& file) const;
    void ShowCustom(const Model& model); // lists it if need be, and selects it
    void Add(const Model& model);
    void SetUpCamera(QSize size);
    void DrawSelectionSquare() const;
    void DrawModels(DrawPass pass) const;

    CategoryTable categories;
    std::string category;
    int selected = 0;
};

} // namespace orvik

#pragma once
#include "GLTexture.h"
#include <array>
#include <vector>

namespace orvik {

struct Box {
    GLVector minimum, maximum;
};

// The geometry of a model, with y pointing up.
class Model3DSInterface {
public:
    virtual ~Model3DSInterface() = default;
    virtual bool Load(const std::filesystem::path& file) = 0;
    virtual void Draw(bool plain) = 0; // plain: positions only, in the current colour
    virtual Box GetBounds() const = 0;
};

struct Obj3DS_FaceGroup {
    std::string materialName;
    std::vector<uint16_t> faces;
    int material = -1;
};

struct Obj3DS_ObjMesh {
    std::string name;
    std::vector<GLVector> vertices, normals;
    std::vector<std::array<uint16_t, 3>> faces;
    std::vector<std::array<float, 2>> textureCoordinates;
    std::vector<Obj3DS_FaceGroup> groups;
};

struct Obj3DS_ObjMatl {
    std::string name, mapFile;
    Rgb diffuse;
    GLTexture* texture = nullptr;
};

// A 3DS file. Where it breaks off, what was whole until then is kept; without a face it is refused.
class Obj3DS : public Model3DSInterface {
public:
    explicit Obj3DS(GLTextureFactory& cache)
        : textures(cache) {} // the cache must outlive the model

    bool Load(const std::filesystem::path& file) override;
    void Draw(bool plain) override;
    Box GetBounds() const override;

    std::vector<Obj3DS_ObjMesh> meshes;
    std::vector<Obj3DS_ObjMatl> materials;

private:
    bool Prepare(const std::filesystem::path& folder);
    void DrawPlain() const;
    void DrawGroup(const Obj3DS_ObjMesh& mesh, const Obj3DS_FaceGroup& group) const;

    GLTextureFactory& textures;
    DisplayList texturedList, plainList;
};

} // namespace orvik

#include "Obj3DS.h"
#include "SafeFileWriter.h"
#include "StoredPaths.h"
#include "ViewerFiles.h"

namespace orvik {

namespace {

enum ChunkId : uint16_t {
    Main = 0x4D4D,
    Editor = 0x3D3D,
    NamedObject = 0x4000,
    TriangleMesh = 0x4100,
    VertexList = 0x4110,
    FaceList = 0x4120,
    FaceGroup = 0x4130,
    TextureCoordinates = 0x4140,
    Material = 0xAFFF,
    MaterialName = 0xA000,
    Diffuse = 0xA020,
    TextureMap = 0xA200,
    MapFileName = 0xA300,
    FloatColour = 0x0010,
    ByteColour = 0x0011,
    LinearByteColour = 0x0012,
    LinearFloatColour = 0x0013
};
constexpr std::size_t kChunkHead = 6;

// What is left of a chunk; beyond its end there are zeros.
struct Bytes {
    std::string_view rest;

    template <typename Value> Value Take() {
        Value value{};
        const std::size_t count = std::min(sizeof value, rest.size());
        std::memcpy(&value, rest.data(), count);
        rest.remove_prefix(count);
        return value;
    }
    template <typename Value> std::vector<Value> TakeList() {
        const std::size_t stated = Take<uint16_t>();
        std::vector<Value> list(std::min(stated, rest.size() / sizeof(Value)));
        for (Value& value : list) value = Take<Value>();
        return list;
    }
    std::string TakeText() {
        const std::string text(rest.substr(0, rest.find('\0')));
        rest.remove_prefix(std::min(text.size() + 1, rest.size()));
        return text;
    }
};

// The walk is flat: a chunk's sub-chunks and the chunks behind it are read alike.
class ChunkWalk {
public:
    explicit ChunkWalk(Obj3DS& target) : model(target) {}

    bool Parse(std::string_view file) {
        Bytes walk{file};
        if (walk.Take<uint16_t>() != Main || walk.Take<uint32_t>() != file.size()) return false;
        while (walk.rest.size() >= kChunkHead) {
            const auto id = walk.Take<uint16_t>();
            const std::size_t length = walk.Take<uint32_t>();
            if (length < kChunkHead || length - kChunkHead > walk.rest.size()) break;
            Bytes data{walk.rest.substr(0, length - kChunkHead)};
            const bool descend = ReadOfMesh(id, data) || ReadOfMaterial(id, data);
            walk.rest.remove_prefix(length - kChunkHead - (descend ? data.rest.size() : 0));
        }
        return true;
    }

private:
    // These two answer whether the rest of the chunk is sub-chunks to be read.
    bool ReadOfMesh(uint16_t id, Bytes& data) {
        if (id == NamedObject) model.meshes.push_back({.name = data.TakeText()});
        if (id == Editor || id == NamedObject || id == TriangleMesh) return true;
        if (model.meshes.empty()) return false;
        Obj3DS_ObjMesh& mesh = model.meshes.back();
        switch (id) {
        case VertexList:
            mesh.vertices.clear();
            for (const auto& [x, y, z] : data.TakeList<std::array<float, 3>>())
                mesh.vertices.push_back({Plausible(x), Plausible(z), Plausible(-y)});
            break;
        case FaceList:
            mesh.faces.clear();
            for (const auto& [a, b, c, flags] : data.TakeList<std::array<uint16_t, 4>>())
                mesh.faces.push_back({a, b, c});
            return true;
        case FaceGroup: mesh.groups.push_back({data.TakeText(), data.TakeList<uint16_t>()}); break;
        case TextureCoordinates:
            mesh.textureCoordinates = data.TakeList<std::array<float, 2>>();
            break;
        }
        return false;
    }

    bool ReadOfMaterial(uint16_t id, Bytes& data) {
        if (id == Material) model.materials.emplace_back();
        if (model.materials.empty()) return false;
        Obj3DS_ObjMatl& material = model.materials.back();
        const auto floatComponent = [&] {
            return uint8_t(int64_t(Plausible(data.Take<float>()) * 255));
        };
        switch (id) {
        case Diffuse: diffusePending = true; return true;
        case Material:
        case TextureMap: return true;
        case MaterialName: material.name = data.TakeText(); break;
        case MapFileName: material.mapFile = data.TakeText(); break;
        case FloatColour:
        case LinearFloatColour:
            if (std::exchange(diffusePending, false))
                material.diffuse = {floatComponent(), floatComponent(), floatComponent()};
            break;
        case ByteColour:
        case LinearByteColour:
            if (std::exchange(diffusePending, false))
                material.diffuse = {data.Take<uint8_t>(), data.Take<uint8_t>(),
                                    data.Take<uint8_t>()};
            break;
        }
        return false;
    }

    Obj3DS& model;
    bool diffusePending = false;
};

bool ComputeNormals(Obj3DS_ObjMesh& mesh) {
    mesh.normals.assign(mesh.vertices.size(), {});
    for (const auto& face : mesh.faces) {
        if (std::ranges::max(face) >= mesh.vertices.size()) return false;
        const GLVector &a = mesh.vertices[face[0]], &b = mesh.vertices[face[1]],
                       &c = mesh.vertices[face[2]];
        const GLVector normal = (b - c).Cross(b - a).Normalized();
        for (const uint16_t corner : face) mesh.normals[corner] += normal;
    }
    return true;
}

} // namespace

bool Obj3DS::Load(const std::filesystem::path& file) {
    meshes.clear();
    materials.clear();
    return FileExists(file) && ChunkWalk(*this).Parse(ReadWholeFile(file)) &&
           Prepare(file.parent_path());
}

bool Obj3DS::Prepare(const std::filesystem::path& folder) {
    if (std::ranges::all_of(meshes, [](const Obj3DS_ObjMesh& mesh) { return mesh.faces.empty(); }))
        return false;
    for (Obj3DS_ObjMesh& mesh : meshes) {
        if (!ComputeNormals(mesh)) return false;
        for (Obj3DS_FaceGroup& group : mesh.groups) {
            const auto named =
                std::ranges::find(materials, group.materialName, &Obj3DS_ObjMatl::name);
            if (named != materials.end()) group.material = int(named - materials.begin());
            std::erase_if(group.faces, [&](uint16_t face) { return face >= mesh.faces.size(); });
        }
    }
    for (Obj3DS_ObjMatl& material : materials) {
        if (material.mapFile.empty()) {
            material.texture = &textures.GetColourTexture(material.diffuse);
            continue;
        }
        const std::filesystem::path stated = folder / material.mapFile,
                                    found = ResolveStoredPath(stated.string(), folder);
        material.texture = &textures.GetFileTexture(found.empty() ? stated : found);
    }
    return true;
}

void Obj3DS::Draw(bool plain) {
    if (plain) return plainList.Call([this] { DrawPlain(); });
    texturedList.Call([this] {
        for (const Obj3DS_ObjMesh& mesh : meshes)
            for (const Obj3DS_FaceGroup& group : mesh.groups) DrawGroup(mesh, group);
    });
}

void Obj3DS::DrawPlain() const {
    glDisable(GL_TEXTURE_2D);
    glBegin(GL_TRIANGLES);
    for (const Obj3DS_ObjMesh& mesh : meshes)
        for (const auto& face : mesh.faces)
            for (const uint16_t corner : face) Vertex(mesh.vertices[corner]);
    glEnd();
    glEnable(GL_TEXTURE_2D);
}

void Obj3DS::DrawGroup(const Obj3DS_ObjMesh& mesh, const Obj3DS_FaceGroup& group) const {
    constexpr std::array<float, 2> kWithoutCoordinates[] = {{0, 0}, {1, 0}, {1, 1}};
    if (group.material >= 0)
        materials[group.material].texture->Bind();
    else
        glBindTexture(GL_TEXTURE_2D, 0);
    const auto& coordinates = mesh.textureCoordinates;
    glBegin(GL_TRIANGLES);
    for (const uint16_t face : group.faces)
        for (int corner = 0; corner < 3; ++corner) {
            const uint16_t vertex = mesh.faces[face][corner];
            const int substitute = coordinates.empty() ? corner : 0;
            const auto& own =
                vertex < coordinates.size() ? coordinates[vertex] : kWithoutCoordinates[substitute];
            glTexCoord2fv(own.data());
            Normal(mesh.normals[vertex]);
            Vertex(mesh.vertices[vertex]);
        }
    glEnd();
}

Box Obj3DS::GetBounds() const {
    constexpr double kBeyond = 2147483648.0;
    Box box{{kBeyond, kBeyond, kBeyond}, {-kBeyond, -kBeyond, -kBeyond}};
    for (const Obj3DS_ObjMesh& mesh : meshes)
        for (const GLVector& vertex : mesh.vertices)
            for (int axis = 0; axis < 3; ++axis) {
                box.minimum[axis] = std::min(box.minimum[axis], vertex[axis]);
                box.maximum[axis] = std::max(box.maximum[axis], vertex[axis]);
            }
    return box;
}

} // namespace orvik

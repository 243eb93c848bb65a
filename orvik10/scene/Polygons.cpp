#include "Polygons.h"
#include <algorithm>

namespace orvik {

GLVector AreaNormal(std::span<const GLVector> corners) {
    GLVector sum;
    for (std::size_t i = 2; i < corners.size(); ++i)
        sum += (corners[i - 1] - corners[0]).Cross(corners[i] - corners[0]);
    return sum;
}

// Cuts ears off: convex corners whose triangle holds no other corner.
std::vector<GLVector> Triangulate(std::vector<GLVector> corners) {
    constexpr std::size_t kMostCornersToSearch = 600;
    const GLVector normal = AreaNormal(corners);
    const auto bend = [&](const GLVector& a, const GLVector& b, const GLVector& c) {
        return (b - a).Cross(c - a).Dot(normal);
    };
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());

    std::vector<GLVector> triangles;
    for (std::size_t at = 0, tried = 0;
         corners.size() > 3 && corners.size() <= kMostCornersToSearch && tried < corners.size();) {
        const std::size_t count = corners.size();
        at %= count;
        const GLVector a = corners[(at + count - 1) % count], b = corners[at],
                       c = corners[(at + 1) % count];
        const auto inside = [&](const GLVector& p) {
            return bend(a, b, p) > 0 && bend(b, c, p) > 0 && bend(c, a, p) >= 0;
        };
        if (bend(a, b, c) < 0 || std::ranges::any_of(corners, inside)) {
            ++at;
            ++tried;
            continue;
        }
        triangles.insert(triangles.end(), {a, b, c});
        corners.erase(corners.begin() + std::ptrdiff_t(at));
        tried = 0;
    }
    for (std::size_t i = 2; i < corners.size(); ++i)
        triangles.insert(triangles.end(), {corners[0], corners[i - 1], corners[i]});
    return triangles;
}

} // namespace orvik

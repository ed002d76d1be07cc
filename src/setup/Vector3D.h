// A point of the weld's cross-section: x across the weld, y down or up as the frame says, z unused by plane operations.
#pragma once

struct Vector3D {
    float x = 0;
    float y = 0;
    float z = 0;
    bool operator==(const Vector3D&) const = default;
};

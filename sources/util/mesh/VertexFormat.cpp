#include "sources/util/mesh/VertexFormat.h"

#include <array>
#include <cstring>

namespace {

// Fields lie unaligned.
template <class T>
T Load(const std::byte* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

template <class T>
void Store(std::byte* to, const T& value) {
  std::memcpy(to, &value, sizeof value);
}

template <class T>
using Triple = std::array<T, 3>;
using FloatPair = std::array<float, 2>;

template <class T>
Dtk_pnt LoadPoint(const std::byte* from) {
  const auto [x, y, z] = Load<Triple<T>>(from);
  return {x, y, z};
}

template <class T>
void StorePoint(std::byte* to, const Dtk_pnt& p) {
  Store(to, Triple<T>{static_cast<T>(p.x), static_cast<T>(p.y), static_cast<T>(p.z)});
}

// Red, green, blue and alpha.
struct StoredColor {
  std::array<uint8_t, 4> isUndefined, values;
};

Dtk_RGB LoadColor(const std::byte* from) {
  const auto stored = Load<StoredColor>(from);
  const auto component = [&](size_t i) { return stored.isUndefined[i] ? -1 : stored.values[i]; };
  return {component(0), component(1), component(2), component(3)};
}

void StoreColor(std::byte* to, const Dtk_RGB& color) {
  const int32_t components[] = {color.red, color.green, color.blue, color.alpha};
  StoredColor stored;
  for (size_t i = 0; i < 4; ++i) {
    stored.isUndefined[i] = components[i] == -1;
    stored.values[i] = static_cast<uint8_t>(components[i]);
  }
  Store(to, stored);
}

}  // namespace

Dtk_VertexLayout Dtk_VertexLayout::Of(uint32_t format) {
  Dtk_VertexLayout layout{.format = format};
  const auto place = [&](uint32_t field, size_t size) {
    const uint64_t offset = layout.stride;
    if (layout.Has(field)) layout.stride += size;
    return offset;
  };
  const bool hasDoubles = layout.Has(kDoublePositions);
  layout.position = place(kPosition, hasDoubles ? sizeof(Triple<double>) : sizeof(Triple<float>));
  layout.normal = place(kNormal, sizeof(Triple<float>));
  layout.color = place(kColor, sizeof(StoredColor));
  layout.texture = place(kTexture, sizeof(FloatPair));
  layout.extraPair = place(kExtraPair, sizeof(FloatPair));
  return layout;
}

Dtk_MeshVertex Dtk_VertexLayout::Read(const std::byte* record) const {
  Dtk_MeshVertex vertex{.position = ReadPosition(record), .normal = ReadNormal(record)};
  if (Has(kColor)) vertex.color = LoadColor(record + color);
  const auto readPair = [&](uint64_t offset, float& first, float& second) {
    const auto pair = Load<FloatPair>(record + offset);
    first = pair[0];
    second = pair[1];
  };
  if (Has(kTexture)) readPair(texture, vertex.u, vertex.v);
  if (Has(kExtraPair)) readPair(extraPair, vertex.extraFirst, vertex.extraSecond);
  return vertex;
}

Dtk_pnt Dtk_VertexLayout::ReadPosition(const std::byte* record) const {
  if (!Has(kPosition)) return {};
  return Has(kDoublePositions) ? LoadPoint<double>(record + position)
                               : LoadPoint<float>(record + position);
}

Dtk_dir Dtk_VertexLayout::ReadNormal(const std::byte* record) const {
  return Has(kNormal) ? Dtk_dir(LoadPoint<float>(record + normal)) : Dtk_dir();
}

void Dtk_VertexLayout::Write(std::byte* record, const Dtk_MeshVertex& vertex) const {
  WritePosition(record, vertex.position);
  WriteNormal(record, vertex.normal);
  WriteColor(record, vertex.color);
  WriteTextureCoordinates(record, vertex.u, vertex.v);
  if (Has(kExtraPair)) Store(record + extraPair, FloatPair{vertex.extraFirst, vertex.extraSecond});
}

void Dtk_VertexLayout::WritePosition(std::byte* record, const Dtk_pnt& value) const {
  if (!Has(kPosition)) return;
  if (Has(kDoublePositions))
    StorePoint<double>(record + position, value);
  else
    StorePoint<float>(record + position, value);
}

void Dtk_VertexLayout::WriteNormal(std::byte* record, const Dtk_dir& value) const {
  if (Has(kNormal)) StorePoint<float>(record + normal, value);
}

void Dtk_VertexLayout::WriteColor(std::byte* record, const Dtk_RGB& value) const {
  if (Has(kColor)) StoreColor(record + color, value);
}

void Dtk_VertexLayout::WriteTextureCoordinates(std::byte* record, float u, float v) const {
  if (Has(kTexture)) Store(record + texture, FloatPair{u, v});
}

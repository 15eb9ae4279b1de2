// The thumbnail of a model: the bytes of an image file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"

class Dtk_Preview : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_PREVIEW;

  static Dtk_SmartPtr<Dtk_Preview> Create(std::span<const std::byte> image = {}) {
    return new Dtk_Preview(image);
  }
  Dtk_Preview(const Dtk_Preview&) = delete;
  Dtk_Preview& operator=(const Dtk_Preview& other) {  // takes the image, not its type
    m_image = other.m_image;
    m_type = 0;
    return *this;
  }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  const std::vector<std::byte>& GetData() const { return m_image; }
  size_t GetSize() const override { return m_image.size(); }  // of the image
  uint32_t GetType() const { return m_type; }                 // a number of the caller's
  void SetType(uint32_t type) { m_type = type; }

 private:
  explicit Dtk_Preview(std::span<const std::byte> image) : m_image(image.begin(), image.end()) {}

  std::vector<std::byte> m_image;
  uint32_t m_type = 0;
};

using Dtk_PreviewPtr = Dtk_SmartPtr<Dtk_Preview>;

// A blend between two surfaces and the surfaces that bound it, as a modelling kernel left them.
// Every evaluation is dtkErrorCannotCompute, and there is no NURBS form.
#pragma once

#include <cstdint>
#include <utility>

#include "sources/util/KernelGeometry.h"
#include "sources/util/surfaces/Dtk_Surface.h"

class Dtk_KernelSurface : public Dtk_Surface {
 public:
  Dtk_Result<Dtk_Domain> GetNaturalDomain() const override { return {dtkErrorCannotCompute}; }
  Dtk_Result<Dtk_pnt> EvaluatePoint(double, double) const override {
    return {dtkErrorCannotCompute};
  }

 private:
  Dtk_NurbsSurfacePtr MakeNurbs(const std::optional<Dtk_Domain>&) const override { return nullptr; }
};

class Dtk_BlendSurface : public Dtk_KernelSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_BLEND_SURFACE;

  static Dtk_SmartPtr<Dtk_BlendSurface> Create(Dtk_BlendData data) {
    return new Dtk_BlendSurface(std::move(data));
  }

  const Dtk_BlendData& GetData() const { return m_data; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return new Dtk_BlendSurface(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override {
    m_data.Transform(transform);
    return dtkNoError;
  }

 private:
  explicit Dtk_BlendSurface(Dtk_BlendData data) : m_data(std::move(data)) {}

  Dtk_BlendData m_data;
};

// It cuts the blend where that touches its first surface, 0, or its second, 1.
class Dtk_BlendBound : public Dtk_KernelSurface {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_BLEND_BOUND;

  static Dtk_SmartPtr<Dtk_BlendBound> Create(int16_t boundary) {
    return new Dtk_BlendBound(boundary);
  }

  int16_t GetBoundary() const { return m_boundary; }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Surface::IsOfType(id); }
  Dtk_EntityPtr Clone() const override { return new Dtk_BlendBound(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo&) override { return dtkNoError; }  // it lies where its blend does

 private:
  explicit Dtk_BlendBound(int16_t boundary) : m_boundary(boundary) {}

  int16_t m_boundary;
};

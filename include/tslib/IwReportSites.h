// The places that status reports name. Handlers tell reports apart by them, so they are fixed
// values and don't follow the sources.
#pragma once

#include <cstdint>

struct IwSite {
  // Not owned: the text has to outlive every report that carries it, which string literals do.
  const char* file = nullptr;
  std::int32_t line = 0;
};

namespace iw_site {

// Constants with the same name text needn't share one address, so compare the characters, not the
// pointers.
inline constexpr IwSite kNegativeRoot{"iwos_math", 43};
inline constexpr IwSite kCosineAboveOne{"iwos_math", 82};
inline constexpr IwSite kCosineBelowMinusOne{"iwos_math", 84};
// This and the next differ only in the number, 93 against 94, so the name alone doesn't identify a
// report.
inline constexpr IwSite kSineAboveOne{"iwos_math", 93};
inline constexpr IwSite kSineBelowMinusOne{"iwos_math", 94};
inline constexpr IwSite kRotationFrame{"IwAxis2Placement", 269};

inline constexpr IwSite kNoInterval{"iwcurve", 589};
inline constexpr IwSite kNoControlPolygon{"iwcurve", 682};
inline constexpr IwSite kLineScale{"IwLine", 996};
inline constexpr IwSite kConicScale{"IwEllipse", 1340};

inline constexpr IwSite kElevationDegree{"my_nurbs", 530};
inline constexpr IwSite kExtrusionSide{"my_nurbs", 1229};
inline constexpr IwSite kSpanSide{"my_nurbs", 4071};
inline constexpr IwSite kArcDegree{"my_nurbs", 4285};
inline constexpr IwSite kNoTextFile{"my_nurbs", 4745};
inline constexpr IwSite kDirectionInPlane{"my_nurbs", 5090};
inline constexpr IwSite kPoleBesideEye{"my_nurbs", 5125};
inline constexpr IwSite kProjectionMode{"my_nurbs", 5146};
inline constexpr IwSite kCurveSizes{"my_nurbs", 6773};
inline constexpr IwSite kArcTangents{"my_nurbs", 7400};
inline constexpr IwSite kExtractRange{"my_nurbs", 8952};
inline constexpr IwSite kFootCosine{"my_nurbs", 9191};
inline constexpr IwSite kFootStep{"my_nurbs", 9201};
inline constexpr IwSite kFootNotFound{"my_nurbs", 9234};
inline constexpr IwSite kSurfaceSizes{"my_nurbs", 13594};

// The name begins with the whole of "my_nurbs", so a prefix match would mix the two groups.
inline constexpr IwSite kBoundsIndex{"my_nurbs_crv", 1557};
inline constexpr IwSite kPeakSpan{"my_nurbs_crv", 1615};
inline constexpr IwSite kBasisIndex{"my_nurbs_crv", 1733};
inline constexpr IwSite kBasisSide{"my_nurbs_crv", 1796};
inline constexpr IwSite kBasisDerivativesIndex{"my_nurbs_crv", 2050};
inline constexpr IwSite kBasisDerivativesSide{"my_nurbs_crv", 2151};
inline constexpr IwSite kPeakIndex{"my_nurbs_crv", 2309};
inline constexpr IwSite kFlatPeak{"my_nurbs_crv", 2381};

// A new entry, here or above, needs a pair that no other has.
inline constexpr IwSite kNoBoxTest{"IwGlobalSolver", 559};
inline constexpr IwSite kUnknownOrder{"IwGlobalSolver", 1104};

}  // namespace iw_site

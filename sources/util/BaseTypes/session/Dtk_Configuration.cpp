#include "sources/util/BaseTypes/session/Dtk_Configuration.h"

int Dtk_Configuration::CurveLimit3d() const {
  switch (COURBE_LIM_3D) {
    case 1:
      return 2;
    case 2:
      return 1;
    case 3:
      return 3;
    default:
      return 0;
  }
}

bool Dtk_Configuration::HasRgbColors() const { return RGB_COLOR == 2; }

#include "sources/util/BaseTypes/session/FormatNames.h"

Dtk_string dtk_FormatCodeName(int code) {
  struct Format {
    int code;
    const char* name;
  };
  constexpr Format kFormats[] = {
      {1, "ALL"},          {2, "ACIS"},           {3, "SET"},         {4, "STEP"},
      {5, "PARASOLID"},    {6, "IGES"},           {7, "CADDS"},       {8, "CATIAV4"},
      {9, "CATIAV5"},      {10, "IDEAS"},         {11, "MEDUSA"},     {12, "PROE"},
      {13, "ROBFACE"},     {14, "ROBFACE_FACET"}, {15, "SOLIDWORKS"}, {16, "SOLIDEDGE"},
      {17, "UNIGRAPHICS"}, {18, "VDAFS"},         {19, "EUKLID"},     {20, "UNISURF"},
      {21, "JT"},          {22, "STL"},           {23, "VRML"},       {24, "THINK"},
      {26, "CGR"},         {27, "XML"},           {28, "3DXML"},      {29, "CEREC"},
      {30, "DCM"},         {31, "PROCERA"},       {32, "CERCON"},     {34, "CATIAV6"},
      {36, "PLMXML"},      {37, "COLLADA"},       {38, "U3D"},        {39, "PDF"},
      {40, "LAVA3M"},      {41, "RNXML"},         {42, "OCC"},        {43, "PDF2D"},
      {44, "3DM"},         {45, "OBJ"},           {46, "PARASOLIDB"}, {47, "PRC"},
      {48, "IFC"},         {49, "EMF"},           {50, "3MF"},        {111, "XML_NEW_FDT"},
  };
  for (const Format& format : kFormats) {
    if (format.code == code) return format.name;
  }
  return "UnknownFormat";
}

Dtk_string dtk_BooleanText(bool flag) { return flag ? "1" : "0"; }

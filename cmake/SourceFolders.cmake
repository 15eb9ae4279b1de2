# The folders of sources and who may call whom.
nxpw_folder(framework)
# The example program calls it too, but gets it from its library, as a host does.
nxpw_folder(examples/save_model WITHOUT main.cpp PartContents.cpp)

nxpw_folder(geom/numeric)
nxpw_folder(sources/util/BaseTypes RECURSE USES geom/numeric
  LINKS Threads::Threads Freetype::Freetype LibLZMA::LibLZMA)
# The model. Its folders name each other: a curve has attributes, a body has curves.
set(model sources/util sources/util/curves sources/util/surfaces sources/util/topology
  sources/util/mesh sources/util/DrawingPmi)
foreach(folder ${model})
  nxpw_folder(${folder} USES ${model} sources/util/BaseTypes geom/numeric)
endforeach()

# The part file.
nxpw_folder(ugw/serial)
nxpw_folder(ugw/om RECURSE USES ugw/serial sources/util/BaseTypes)
nxpw_folder(ugw/file USES ugw/om sources/util/BaseTypes LINKS ${XXHASH_LIBRARY})
nxpw_folder(ugw/writer USES ugw/file xt sources/util)

# Transmit data.
nxpw_folder(xt USES xt/graph xt/model)
nxpw_folder(xt/graph USES sources/util/BaseTypes)
nxpw_folder(xt/model USES sources/util/BaseTypes)

# The host side. It calls ugw/writer too, but whoever links it chooses the writer: the plug-in has
# the real one, tests have one that records.
nxpw_folder(host USES framework sources/util)

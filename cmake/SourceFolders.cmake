# The folders of sources and who may call whom.
nxpw_folder(framework)

nxpw_folder(numeric)
nxpw_folder(sources/util/BaseTypes RECURSE EXPORTED USES numeric
  LINKS Threads::Threads Freetype::Freetype LibLZMA::LibLZMA)
# The model. Its folders name each other: a curve has attributes, a body has curves.
set(model sources/util sources/util/entities sources/util/curves sources/util/surfaces
  sources/util/topology sources/util/mesh sources/util/DrawingPmi sources/util/projection)
foreach(folder ${model})
  nxpw_folder(${folder} EXPORTED USES ${model} sources/util/BaseTypes numeric)
endforeach()

# The conversion's geometry library. Its kinds of curves and surfaces make each other.
nxpw_folder(cdtk RECURSE USES sources/util/BaseTypes numeric)

# The geometry kernel; its public headers are in include/tslib.
nxpw_folder(sources/tslib RECURSE USES sources/util/BaseTypes numeric)

# The ways between the model and the geometry libraries.
nxpw_folder(geom/records RECURSE USES sources/util sources/tslib)
nxpw_folder(geom/bridge RECURSE USES cdtk sources/util)
# Passes over a whole solid of the geometry library; some prepare surfaces for the way back.
nxpw_folder(geom/solid USES geom/bridge)
nxpw_folder(geom/bodies USES geom/solid)

# The part file.
nxpw_folder(ugw/serial USES sources/util/BaseTypes)
nxpw_folder(ugw/om RECURSE USES ugw/serial)
nxpw_folder(ugw/file USES ugw/om sources/util/BaseTypes LINKS ${XXHASH_LIBRARY})
nxpw_embed_text(ugw/file ugw/file/data/classes.txt)

# Transmit data.
nxpw_folder(xt/graph USES sources/util/BaseTypes)
nxpw_embed_text(xt/graph xt/schemas/node-types.txt)
nxpw_folder(xt/model USES xt/graph sources/util)
nxpw_folder(xt/records USES xt/model geom/bridge)
nxpw_folder(xt/convert USES xt/records geom/bodies)
nxpw_folder(xt/writer USES xt/convert)

# The writer.
set(content ugw/writer/annotations ugw/writer/bodies ugw/writer/curves ugw/writer/meshes
  ugw/writer/structure)
nxpw_folder(ugw/writer USES ugw/writer/session)
nxpw_folder(ugw/writer/session USES ${content} ugw/writer/seed)
nxpw_folder(ugw/writer/annotations USES ugw/writer/part)
nxpw_folder(ugw/writer/bodies USES ugw/writer/part xt/writer)
nxpw_folder(ugw/writer/curves USES ugw/writer/part ugw/writer/structure)
nxpw_folder(ugw/writer/meshes USES ugw/writer/part)
nxpw_folder(ugw/writer/structure USES ugw/writer/part)
nxpw_folder(ugw/writer/part USES ugw/file sources/util)
nxpw_folder(ugw/writer/seed USES ugw/file)
nxpw_embed_text(ugw/writer/seed ugw/writer/seed/data/palette-45.txt
  ugw/writer/seed/data/palette-60.txt ugw/writer/seed/data/units-45.txt)

# The host side. It calls ugw/writer and the framework too, but whoever links it chooses them: the
# plug-in has the real writer and the framework's library, tests have a writer that records.
nxpw_folder(host RECURSE USES sources/util)

# The model of the example program, which gets the framework from its library, as a host does.
nxpw_folder(examples/save_model WITHOUT main.cpp PartContents.cpp)

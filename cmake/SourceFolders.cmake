# The folders of sources and who may call whom.
nxpw_folder(framework)
nxpw_folder(geom/numeric)
nxpw_folder(sources/util/BaseTypes RECURSE USES geom/numeric
  LINKS Threads::Threads Freetype::Freetype LibLZMA::LibLZMA)

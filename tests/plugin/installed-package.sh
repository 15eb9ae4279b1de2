#!/bin/sh
# installed-package.sh BUILD_FOLDER
# Installs the build, then builds and runs the two programs that the README names against
# the package alone.
set -eu
build=$1
source=$PWD
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

sed -n '/^```cpp$/,/^```$/p' README.md | sed '1d;$d' | diff - examples/minimal_host/main.cpp

cmake --install "$build" --prefix "$work/prefix"
cd "$work"
cmake -S "$source/examples/minimal_host" -B host -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix"
cmake --build host
host/minimal_host
test -s pair.prt
test -s Rod.prt

cmake -S "$source/examples/write_body" -B body -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix"
cmake --build body
body/write_body
test -s block.prt

# Beside the types that it shares with the framework, the plug-in shows the consumer and its options,
# the writer's interface and the model. Nothing of what lies between them.
nm --dynamic --defined-only --demangle "$(find prefix -name libnx_part_writer.so)" |
  cut -d ' ' -f 3- > symbols
grep -q 'ZEK::NXConsumer::NXConsumer' symbols
consumer='(^| )ZEK::NX(Consumer|ConsumerOptions|GroupConversionSettings)::'
model='^(DtkUgw_|[Dd]tk_|CDtk3d_Matrix::|operator.*Dtk_)'
if grep -vE " for (ZEK::|Dtk_)|$consumer|$model" symbols; then exit 1; fi
if grep -E 'Dtk_Ugw::|Xmt|XMT_|DtkXtNode|DtkParasolid|CDtk(2d|Topo|Tools)_|CDtk3d_[^M]' symbols; then
  exit 1
fi

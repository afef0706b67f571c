#!/usr/bin/env bash
# A million triangles from file to picture file, by scene-to-picture and by Debian's f3d (packages f3d and xvfb).
# Prints the medians of runs that take turns. Usage: bench/pictures/against-f3d.sh [BUILD-FOLDER [RUNS]]
set -euo pipefail
[ -n "${DISPLAY:-}" ] || exec xvfb-run -a -s "-screen 0 1920x1200x24" "$0" "$@"
bin=${1:-build/release}/bin
runs=${2:-7}
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
"$bin/make-mesh" "$folder/mesh.q3d" "$folder/mesh.ply" "$folder/mesh.rxs"

measure() {
  local name=$1 start=$(date +%s%N)
  shift
  "$@" >/dev/null
  echo $((($(date +%s%N) - start) / 1000000)) >>"$folder/$name.times"
  test -s "$folder/$name.png"
}
median() { sort -n "$folder/$1.times" | sed -n "$(((runs + 1) / 2))p"; }

for _ in $(seq "$runs"); do
  measure ours "$bin/scene-to-picture" "$folder/mesh.q3d" "$folder/ours.png" 1280 720
  measure script "$bin/scene-to-picture" "$folder/mesh.rxs" "$folder/script.png" 1280 720
  measure f3d f3d --dry-run --up=+Z --resolution=1280,720 --output="$folder/f3d.png" "$folder/mesh.ply"
done
for name in ours script; do
  echo "$name $(median $name) ms, f3d $(median f3d) ms: $((100 * $(median $name) / $(median f3d))) % (at most 50)"
done

#!/usr/bin/env bash
# Installs what is missing, builds the engine as it ships, writes the sample storage card and lets the Java host
# move about in its town, ask for routes, look up addresses, go online and use the content store. The pictures and the
# log lie in out/.
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages

cmake --preset release >/dev/null
cmake --build build/release --target make_card make_voices make_gallery make_world_pictures make_building_pictures make_pick_pictures make_weather_pictures make_traffic_pictures serve_map serve_store java_host
rm -rf out
build/release/sample/make_card out/card/.data/navigator
build/release/sample/make_voices out/card/.data/navigator
build/release/tests/make_gallery out/card/.data/navigator out/gallery
build/release/tests/make_world_pictures out
build/release/tests/make_building_pictures out
build/release/tests/make_pick_pictures out
build/release/tests/make_weather_pictures out
build/release/tests/make_traffic_pictures out
cp -r out/card out/card-with-houses
cp -r out/card out/card-without-map
rm -r out/card-without-map/.data/navigator/Data/Maps

export VELMOR_SOUND_FILE=out/drive.wav  # what is heard
export VELMOR_CERTIFICATES=out/certificates.pem
tour() {
    build/release/phone "com.kvo.velmor.host.$1" "out/$2" out "${@:3}" 2>>out/engine.log || { tail -n 30 out/engine.log; exit 1; }
}
for name in Tour RouteTour SearchTour DriveTour; do tour $name card; done
tour BuildingTour card-with-houses
cp -r out/card-without-map out/card-for-store
tour OnlineTour card-without-map build/release/tests/serve_map
tour StoreTour card-for-store build/release/tests/serve_store
echo "The log and what was made lie in out/:"
ls out

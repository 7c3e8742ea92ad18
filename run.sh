#!/usr/bin/env bash
# Installs what is missing, builds the engine as it ships, and lets a Java application use it: first one short story, a
# drive to an address, then whatever else the engine does. The pictures, texts and the log lie in out/.
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages

say() { printf '\n%s\n' "$*"; }
say "Building the engine"
cmake --preset release >/dev/null
cmake --build build/release --target make_card make_voices make_gallery make_world_pictures make_building_pictures make_pick_pictures make_weather_pictures serve_map serve_store java_host

export VELMOR_SOUND_FILE=out/drive.wav  # what is heard
export VELMOR_CERTIFICATES=out/certificates.pem
tour() {
    build/release/phone "com.kvo.velmor.host.$1" "out/$2" out "${@:3}" 2>>out/engine.log || { tail -n 30 out/engine.log; exit 1; }
}

say "Writing a storage card with a small world, an invented town and two voices: out/card"
rm -rf out
build/release/sample/make_card out/card/.data/navigator
build/release/sample/make_voices out/card/.data/navigator
cp -r out/card out/card-for-drive  # the engine keeps the user's places there
cp -r out/card out/card-with-houses
cp -r out/card out/card-without-map
rm -r out/card-without-map/.data/navigator/Data/Maps
cp -r out/card-without-map out/card-for-store

say "A drive: the driver looks for an address in the town, plans the way and is guided there in a minute and a half"
VELMOR_SUBTITLES=out/drive-words.txt tour DriveTour card-for-drive

say "The map, from the town up to the globe"
tour Tour card
tour BuildingTour card-with-houses
say "Routes and their turns"
tour RouteTour card
say "What a search finds"
tour SearchTour card
say "What the map server tells of the traffic, and a drive towards a closed bridge"
VELMOR_SOUND_FILE=out/traffic.wav tour TrafficTour card build/release/tests/serve_map
say "A phone without maps, on the map server"
tour OnlineTour card-without-map build/release/tests/serve_map
say "A phone without maps buys one in the content store"
tour StoreTour card-for-store build/release/tests/serve_store

say "What no native shows yet the API does: all that is drawn, satellite pictures, houses by day, picking, weather"
build/release/tests/make_gallery out/card/.data/navigator out/gallery
for pictures in world building pick weather; do build/release/tests/make_${pictures}_pictures out; done

say "What an application can call, and what it hears: out/reference/index.html"
# A method or a field without a comment is an error.
javadoc -J-Duser.language=en -quiet -package -Xdoclint:missing -Xmaxwarns 9999 -sourcepath host/java -d out/reference \
    com.kvo.velmor.engine com.kvo.velmor.engine.service \
    host/java/com/kvo/velmor/host/{package-info,Phone,Ride,Routes,Searches}.java 2>&1 |
    (! grep -A 1 -e 'no comment' -e 'error:')

say "Begin with out/drive-plan.png, out/drive.txt and out/drive.wav. All that lies in out/:"
ls out

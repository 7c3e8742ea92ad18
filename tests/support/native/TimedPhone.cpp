// What Java's class TimedPhone has beyond the host's phone: a clock that goes when the test says so, safety cameras at
// any place, and a look at what was spoken and at the way that was calculated. Only the library of JourneyTest has it.
#include <fcntl.h>
#include <jni.h>
#include <tremor/ivorbisfile.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include "Engine/ApiImpl/Route/RouteImpl.h"
#include "Engine/JSR293/Navigation/RouteQueries.h"
#include "Engine/MapRes/Route/RouteDrawingData.h"
#include "Platform/Geometry/MapUnits.h"
#include "native/ApiValues.h"
#include "native/JNIEngine.h"
#include "native/Jni/JavaObjects.h"
#include "native/Native.h"
#include "native/Routing/RoutingManager.h"
#include "sample/datasets/CameraFile.h"
#include "tests/support/TestClock.h"

using namespace std::chrono_literals;

namespace {

// In place of the system's from the moment when the library is loaded. It is day from Europe's one end to the other, an
// hour before and after, too.
constexpr int64_t kNoonInJune = 1'781'524'800'000'000;
TestClock g_clock(kNoonInJune);

std::mutex g_lock;
std::string g_words;  // what was spoken to its end, one sound a line

// The conditions for which somebody waits so long at the most.
std::multiset<pthread_cond_t*> g_timedWaits;

const std::filesystem::path kThreads("/proc/self/task");

// Those that are there when the library is loaded: Java's own, which compile and clear up, and the caller.
const std::set<std::filesystem::path> g_javasThreads(std::filesystem::directory_iterator(kThreads), {});

// How often each thread of the engine has gone to rest, or nothing while one of them is at work. This is asked thousands
// of times.
std::optional<std::string> LookAtThreads() {
    std::string rests;
    for (const auto& thread : std::filesystem::directory_iterator(kThreads)) {
        if (g_javasThreads.contains(thread)) continue;
        const std::string name = thread.path().filename();
        char bytes[4096];
        const int file = open((thread.path() / "status").c_str(), O_RDONLY);
        const ssize_t size = read(file, bytes, sizeof bytes);
        close(file);
        if (size <= 0) continue;  // it has just ended
        const std::string_view text(bytes, static_cast<size_t>(size));
        const char state = text[text.find("State:") + 7];
        if (state == 'R' || state == 'D') return std::nullopt;
        rests.append(name).append(text.substr(text.find("\nvoluntary_ctxt_switches:"), 40));
    }
    return rests;
}

// Who has rested all the time between two looks can't have been woken by anybody.
void AwaitRest() {
    for (std::optional<std::string> last, rests; !rests || rests != last;) {
        last = std::exchange(rests, LookAtThreads());
        if (!rests) std::this_thread::sleep_for(100us);
    }
}

// Who waits for a moment to pass looks at the clock.
void WakeSleepers() {
    const std::lock_guard lock(g_lock);
    for (pthread_cond_t* condition : g_timedWaits) pthread_cond_broadcast(condition);
}

}  // namespace

extern "C" {

// Ends when the clock goes on, and otherwise later than asked for: who looks at the clock again and again would be at
// work.
int __real_pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock,
                                  const timespec* end);
int __wrap_pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock,
                                  const timespec* end) {
    std::unique_lock lock(g_lock);
    const auto wait = g_timedWaits.insert(condition);
    lock.unlock();
    const timespec later{end->tv_sec + 1, end->tv_nsec};
    const int result = __real_pthread_cond_clockwait(condition, mutex, clock, &later);
    lock.lock();
    g_timedWaits.erase(wait);
    return result;
}

// The card's voices tell in each sound what it says.
long __real_ov_read(OggVorbis_File* sound, char* buffer, int size, int* section);
long __wrap_ov_read(OggVorbis_File* sound, char* buffer, int size, int* section) {
    const long done = __real_ov_read(sound, buffer, size, section);
    if (done == 0) {
        char tag[] = "TITLE";
        const char* title = vorbis_comment_query(ov_comment(sound, -1), tag, 0);
        const std::lock_guard lock(g_lock);
        g_words += std::string(title ? title : "?") + "\n";
    }
    return done;
}

JNIEXPORT jlong JNICALL Java_com_kvo_velmor_tests_TimedPhone_getClock(JNIEnv*, jclass) {
    return g_clock.GetWall() / 1000;
}

JNIEXPORT void JNICALL Java_com_kvo_velmor_tests_TimedPhone_setClock(JNIEnv*, jclass, jlong time) {
    g_clock.SetWall(time * 1000);
}

JNIEXPORT void JNICALL Java_com_kvo_velmor_tests_TimedPhone_pass(JNIEnv*, jclass, jlong milliseconds) {
    AwaitRest();
    g_clock.AdvanceMs(milliseconds);
    WakeSleepers();
    AwaitRest();
}

JNIEXPORT jstring JNICALL Java_com_kvo_velmor_tests_TimedPhone_takeWords(JNIEnv* env, jclass) {
    const std::lock_guard lock(g_lock);
    return env->NewStringUTF(std::exchange(g_words, "").c_str());
}

// Along every bend, where the API tells the junctions.
JNIEXPORT jdoubleArray JNICALL Java_com_kvo_velmor_tests_TimedPhone_getWay(JNIEnv* env, jclass) {
    z48std::vector<vec2i> points;
    const z48Api::IRouteList& routes = GetEngine()->GetRoutingManager().GetRouteList();
    if (routes.GetCount() > 0) {
        const auto& route = z48ApiImpl::CRouteImpl::From(*routes.Get(0));
        const TRouteInstance* const instance = CRouteQueries({route.GetService(), route.GetRouteId()}).GetInstance();
        CRouteGeometry& geometry = instance->drawing->GetGeometry();
        geometry.GetRoutePoints(points, 0, static_cast<uint32_t>(geometry.GetPathLinks().size() - 1));
    }
    std::vector<jdouble> numbers;
    for (const vec2i& point : points) {
        numbers.push_back(point.y / kMapUnitsPerDegree);
        numbers.push_back(point.x / kMapUnitsPerDegree);
    }
    const jdoubleArray array = env->NewDoubleArray(static_cast<jsize>(numbers.size()));
    if (array) env->SetDoubleArrayRegion(array, 0, static_cast<jsize>(numbers.size()), numbers.data());
    return array;
}

JNIEXPORT jboolean JNICALL Java_com_kvo_velmor_tests_TimedPhone_writeCameras(JNIEnv* env, jclass, jstring path,
                                                                             jdoubleArray cameras) {
    CameraFile file{.id = 99, .name = u"Journey"};
    const std::vector<jdouble> numbers = ReadJavaArray(env, cameras);
    for (size_t i = 0; i + 2 < numbers.size(); i += 3) {
        constexpr double kUnits = 100'000;  // of a degree
        constexpr int kAround = 2000;
        constexpr uint32_t kSpeed50 = 45;
        const vec2i place(static_cast<int>(numbers[i + 1] * kUnits), static_cast<int>(numbers[i] * kUnits));
        file.cameras.push_back({.place = place,
                                .kind = kSpeed50,
                                .text = "Camera|Kamera",
                                .direction = static_cast<uint16_t>(numbers[i + 2]),
                                .isTwoWay = true});
        file.coverage.push_back({place + vec2i(-kAround, -kAround), place + vec2i(kAround, -kAround),
                                 place + vec2i(kAround, kAround), place + vec2i(-kAround, kAround)});
    }
    std::ofstream to(ToUtf8(ReadJavaString(env, path)), std::ios::binary);
    to << file.Make();
    return static_cast<bool>(to.flush());
}
}

// Posting 10,000 messages to a window from two worker threads until the last one is handled.
#include <benchmark/benchmark.h>

#include <QEventLoop>
#include <thread>

#include "BenchProgram.h"
#include "platform/Window.h"

namespace {

constexpr int messages = 10000;

class Counter : public CWnd {
 public:
    ~Counter() override { DestroyWindow(); }
    QEventLoop* loop = nullptr;
    int count = 0;

 protected:
    LResult OnMessage(int, WParam, LParam) override {
        if (++count == messages) loop->quit();
        return 0;
    }
};

void PostFromTwoThreads(benchmark::State& state) {
    Counter counter;
    counter.Create(QString(), 0, QRect(0, 0, 100, 100), nullptr);
    const WindowHandle handle = counter.Handle();
    for (auto _ : state) {
        QEventLoop loop;
        counter.loop = &loop;
        counter.count = 0;
        const auto post = [handle] {
            for (int i = 0; i < messages / 2; ++i) handle.Post(1, static_cast<WParam>(i));
        };
        std::jthread first(post), second(post);
        loop.exec();
    }
    state.SetItemsProcessed(state.iterations() * messages);
}
BENCHMARK(PostFromTwoThreads)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

int main(int argc, char** argv) {
    const BenchProgram program(argc, argv, BenchProgram::OnDisplay);
    benchmark::RunSpecifiedBenchmarks();
}

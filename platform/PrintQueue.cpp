#include "platform/PrintQueue.h"

#include <cups/cups.h>

#include <QScopeGuard>

#include "platform/Paths.h"

namespace {
constexpr int ConnectMilliseconds = 5000;
}

PrintQueues ListPrintQueues() {
    cups_dest_t* all = nullptr;
    const int count = cupsGetDests2(CUPS_HTTP_DEFAULT, &all);
    PrintQueues queues;
    for (const cups_dest_t& queue : std::span(all, static_cast<size_t>(count))) {
        if (queue.instance) continue;  // only another set of options for a queue that is listed too
        queues.names += QString::fromUtf8(queue.name);
        if (queue.is_default) queues.systemDefault = queues.names.back();
    }
    cupsFreeDests(count, all);
    return queues;
}

bool SubmitPdf(const QString& printer, const QString& file, const QString& title, bool letter, QString& reason) {
    // Without this CUPS would ask for a password on a terminal that nobody sees, and wait for ever.
    cupsSetPasswordCB2([](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
                       nullptr);
    // Asked first, because without its server the library reports that the printer doesn't exist.
    const std::unique_ptr<http_t, void (*)(http_t*)> server(
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, ConnectMilliseconds, nullptr),
        httpClose);
    if (!server) {
        reason = QStringLiteral("The print service (CUPS) is not running.");
        return false;
    }
    const auto fail = [&] {
        reason = QString::fromUtf8(cupsLastErrorString());
        return false;
    };
    cups_dest_t* queue = cupsGetNamedDest(server.get(), printer.toUtf8().constData(), nullptr);
    if (!queue) return fail();
    const auto release = qScopeGuard([&] { cupsFreeDests(1, queue); });

    queue->num_options = cupsAddOption("media", letter ? "Letter" : "A4", queue->num_options, &queue->options);
    queue->num_options = cupsAddOption("print-scaling", "none", queue->num_options, &queue->options);
    const int job = cupsPrintFile2(server.get(), queue->name, QFile::encodeName(Paths::ToNative(file)).constData(),
                                   title.toUtf8().constData(), queue->num_options, queue->options);
    return job > 0 || fail();
}

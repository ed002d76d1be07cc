#include "platform/PrintQueue.h"

#include <cups/cups.h>

#include <QScopeGuard>

#include "platform/Paths.h"

namespace {
// Seconds for which the server may be silent. The program stands still meanwhile; the library would wait for minutes.
constexpr int ListPatience = 3, JobPatience = 15;

using Connection = std::unique_ptr<http_t, void (*)(http_t*)>;

// None: the server doesn't run.
Connection Connect(int patience) {
    // Without this CUPS would ask for a password on a terminal that nobody sees, and wait for ever.
    cupsSetPasswordCB2([](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; },
                       nullptr);
    Connection server(
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, patience * 1000, nullptr),
        httpClose);
    if (server) httpSetTimeout(server.get(), patience, nullptr, nullptr);
    return server;
}

// The library's own calls try again and again, and in the end report that a printer doesn't exist.
bool Answers(http_t& server) {
    ipp_t* answer = cupsDoRequest(&server, ippNewRequest(IPP_OP_CUPS_GET_DEFAULT), "/");
    const bool answered = answer || httpError(&server) != ETIMEDOUT;
    ippDelete(answer);
    return answered;
}
}  // namespace

PrintQueues ListPrintQueues() {
    const Connection server = Connect(ListPatience);
    if (!server || !Answers(*server)) return {};
    cups_dest_t* all = nullptr;
    const int count = cupsGetDests2(server.get(), &all);
    PrintQueues queues;
    for (const cups_dest_t& queue : std::span(all, static_cast<size_t>(count))) {
        if (queue.instance) continue;  // only another set of options for a queue that is listed too
        queues.names += QString::fromUtf8(queue.name);
        if (queue.is_default) queues.systemDefault = queues.names.back();
    }
    cupsFreeDests(count, all);
    return queues;
}

std::optional<PrintFailure> SubmitPdf(const QString& printer, const QString& file, const QString& title, bool letter) {
    const Connection server = Connect(JobPatience);
    if (!server) return PrintFailure{PrintFailure::ServiceStopped, {}};
    if (!Answers(*server)) return PrintFailure{PrintFailure::ServiceSilent, {}};
    const auto fail = [] { return PrintFailure{PrintFailure::Refused, QString::fromUtf8(cupsLastErrorString())}; };
    cups_dest_t* queue = cupsGetNamedDest(server.get(), printer.toUtf8().constData(), nullptr);
    if (!queue) return fail();
    const auto release = qScopeGuard([&] { cupsFreeDests(1, queue); });

    queue->num_options = cupsAddOption("media", letter ? "Letter" : "A4", queue->num_options, &queue->options);
    queue->num_options = cupsAddOption("print-scaling", "none", queue->num_options, &queue->options);
    const int job = cupsPrintFile2(server.get(), queue->name, QFile::encodeName(Paths::ToNative(file)).constData(),
                                   title.toUtf8().constData(), queue->num_options, queue->options);
    if (job <= 0) return fail();
    return std::nullopt;
}

#include "link/DataTarget.h"

#include "link/InstrumentSession.h"

DataTarget::DataTarget(const WindowHandle& window) : m_window(window) {
    if (InstrumentSession* session = InstrumentSession::Get()) {
        m_before = session->GetDataTargetWindow();
        session->SetDataTargetWindow(window);
    }
}

DataTarget::~DataTarget() {
    InstrumentSession* session = InstrumentSession::Get();
    if (session && session->GetDataTargetWindow() == m_window)
        session->SetDataTargetWindow(m_before.IsWindow() ? m_before : WindowHandle());
}

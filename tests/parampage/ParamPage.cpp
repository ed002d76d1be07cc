// A page of parameter controls on a real scan set-up, laid out like the pulser-receiver settings, for both screen
// sizes. Every change is written to the standard output. Buttons open the palette editor. Settings and files are
// temporary, unless a palette file is given: then only the editor opens, with that file. Not installed.
#include <QTemporaryDir>
#include <cstdio>

#include "base/AppState.h"
#include "base/Messages.h"
#include "beam/BeamMakers.h"
#include "platform/Paths.h"
#include "platform/Registry.h"
#include "platform/UiHost.h"
#include "setup/CustomColor.h"
#include "setup/ParamControl.h"
#include "setup/ParamPageBinding.h"
#include "setup/ScanSetup.h"
#include "ui/ColorRepresentation.h"
#include "ui/DynMenu.h"
#include "ui/GrayDlg.h"
#include "ui/FingerStyle.h"
#include "base/KeyHook.h"

namespace {

enum ControlId { MenuId = 1024, LinearId = 1100, DacId = 1101 };
constexpr int SlotCount = 5;

// The disabled one is the top of its column.
constexpr DialogItem Items[] = {
    {MenuId, ControlKind::Custom},
    {1016, ControlKind::Custom, "", ItemDisabled},
    {1017, ControlKind::Custom},
    {1018, ControlKind::Custom},
    {1019, ControlKind::Custom},
    {1020, ControlKind::Custom},
    {1036, ControlKind::Custom},
    {1026, ControlKind::Custom},
    {1053, ControlKind::Custom},
    {1054, ControlKind::Custom},
    {LinearId, ControlKind::Custom, "Linear"},
    {DacId, ControlKind::Custom, "dB To DAC"},
};
const DialogTemplate Template = {205, "Parameters", QSize(792, 568), Items};

struct Page {
    const char* caption;
    int16_t ids[SlotCount];
};
constexpr Page Pages[] = {
    {"BASICS", {1037, 1062, 1081, 1018, 1074}},    {"PULSER", {1037, 1060, 1061, 1034, 1047}},
    {"RECEIVER", {1037, 1031, 1033, 1032, 1019}},  {"GATE A", {1037, 1000, 1005, 1007, 1006}},
    {"GATE B", {1037, 1009, 1008, 1011, 1010}},    {"ALARM", {1037, 1062, 1003, 1001, 1076}},
    {"DAC/TCG", {1037, 1013, 1005, 1014, -1}},     {"MEASURE", {1037, 1042, 1041, 1049, -1}},
    {"EMIT", {1037, 1028, 1020, 1024, 1023}},      {"RECEIVE", {1037, 1071, 1063, 1067, 1066}},
    {"THICKNESS", {1037, 1080, 1078, 1027, 1070}},
};
constexpr int16_t FixedIds[] = {1080, 1078, 1027, 1070};

class ParamPage : public CDialogNC {
 public:
    ParamPage() : CDialogNC(Template), m_setup({.kind = KindSector, .side = 1, .mode = 3}) {}
    ~ParamPage() override { DestroyWindow(); }

 protected:
    void DoDataExchange() override {
        Bind(MenuId, m_menu);
        for (int i = 0; i < 9; ++i) Bind(Items[i + 1].id, m_controls[static_cast<size_t>(i)]);
        Bind(LinearId, m_linear);
        Bind(DacId, m_dac);
    }

    bool OnInitDialog() override {
        CDialogNC::OnInitDialog();
        const bool small = IsSmallScreenMode();
        CenterWithSize(GetLayoutWidth(), GetLayoutHeight());
        m_menu.MoveWindow(small ? QRect(5, 5, 110, 210) : QRect(5, 8, 140, 210));
        m_linear.MoveWindow(5, 223, 100, 40);
        m_dac.MoveWindow(110, 223, 100, 40);
        const int count = small ? SlotCount : 9;
        for (int i = 0; i < 9; ++i) {
            CParamControl& control = m_controls[static_cast<size_t>(i)];
            control.ShowWindow(i < count);
            if (i < SlotCount)
                control.MoveWindow(small ? QRect(370, 220 + 45 * i, 255, 45) : QRect(545, 8 + 40 * i, 238, 40));
            else
                control.MoveWindow(620, 273 + 72 * (i - SlotCount), 163, 68);
            control.SetLayout(i < SlotCount ? CParamControl::OneRow : CParamControl::TwoRows);
            control.SetKeyIcon(i < SlotCount ? i : -1, i, true);
        }
        BindPages(small);
        m_controls[0].SetHighlight(true);
        m_setup.GetPulrec()->SetNotifyWindow(Handle());
        return false;
    }

    void BindPages(bool small) {
        const size_t pages = std::size(Pages) - (small ? 0 : 1);
        QStringList captions;
        std::vector<int16_t> ids;
        for (size_t i = 0; i < pages; ++i) {
            captions << Pages[i].caption;
            ids.insert(ids.end(), std::begin(Pages[i].ids), std::end(Pages[i].ids));
        }
        m_menu.SetItems(captions, true);
        m_binding.setup = &m_setup;
        m_binding.SetControlCount(SlotCount);
        m_binding.SetPages(static_cast<int>(pages), SlotCount, ids);
        for (int i = 0; i < SlotCount; ++i) m_binding.BindControl(&m_controls[static_cast<size_t>(i)], i);
        for (size_t i = 0; i < std::size(FixedIds) && !small; ++i) {
            const auto [slot, index] = m_setup.FindParamPlace(FixedIds[i]);
            m_controls[SlotCount + i].SetOwnerCollection(m_setup.GetCollection(slot));
            m_controls[SlotCount + i].SetParam(m_setup.FindParam(FixedIds[i]));
        }
    }

    void OnCommand(int id, int code, CWnd* control) override {
        if (code != CmdClicked || (id != LinearId && id != DacId)) return CDialogNC::OnCommand(id, code, control);
        CDLG_CustomColor editor({.setup = &m_setup,
                                 .dac = id == DacId,
                                 .paletteType = m_setup.GetColorRepresentation()->GetPaletteNum(),
                                 .withDepth = id == DacId,
                                 .depthExtent = 30});
        const int result = DoModalOverGrayScreen(this, editor);
        Say(QStringLiteral("palette: result %1, type %2, custom %3")
                .arg(result)
                .arg(editor.GetPaletteNum())
                .arg(editor.GetCustomFlag()));
    }

    LResult OnMessage(int message, WParam wParam, LParam lParam) override {
        if (message == WMU_LIST_SELECTED) m_binding.ShowPage(m_menu.GetSelected());
        if (message == WMU_PARAM_SELECTED)
            for (size_t i = 0; i < m_controls.size(); ++i) m_controls[i].SetHighlight(i == wParam);
        if (message == WMU_PARAM_CHANGED)
            if (const CPulrecParam* item = m_setup.FindParam(static_cast<int>(wParam))) Say(item->GetNameValueText());
        return CDialogNC::OnMessage(message, wParam, lParam);
    }

 private:
    static void Say(const QString& text) {
        std::puts(text.toUtf8().constData());
        std::fflush(stdout);
    }

    ScanSetup m_setup;
    CDynMenu m_menu;
    std::array<CParamControl, 9> m_controls;
    CSmallButton m_linear, m_dac;
    ParamPageBinding m_binding;
};

}  // namespace

int main(int argc, char** argv) {
    UiHost::Prepare();
    QApplication application(argc, argv);
    const QTemporaryDir home;
    qputenv("KVORL_DRIVE_C", home.path().toUtf8());
    Registry::UseFile(home.filePath("settings.json"));
    UiHost::Start(application);
    InstallFingerStyle();
    InstallKeyHook();
    AppState::Get().smallScreen = UiHost::ScreenSize().width() < 800;
    Paths::CreateFolder(AppState::Get().dataFolder);
    EnterBeamMakers();
    if (argc > 1) {
        CDLG_CustomColor editor({.file = Paths::FromNative(QString::fromLocal8Bit(argv[1]))});
        return editor.DoModalTracked(nullptr) == DialogOk ? 0 : 1;
    }
    ParamPage page;
    page.DoModalTracked(nullptr);
    return 0;
}

// The tile of one conventional channel: its A-scan alone. The tile list owns and calls it.
#pragma once

#include "ascan/AScanPainter2.h"
#include "bscan/Tile.h"

class CCTL_ConvScanObject : public CCTLT_Tile {
 public:
    CCTL_ConvScanObject(CConvPulrec& channel, QString path) : m_channel(channel), m_path(std::move(path)) {}
    ~CCTL_ConvScanObject() override { DestroyWindow(); }

    CConvPulrec& GetChannel() const { return m_channel; }
    void TakeData(std::span<const int16_t> samples, bool frozen);

    TileKind GetKind() const override { return TileKind::Conventional; }
    const ScanFileKind& GetFileKind() const override;
    WriteResult SaveToFile(const QString& path) override;
    void Print(CPrinter& printer) override;

 protected:
    QString GetTitle() const override;
    InstrumentReport Describe() const override;

    void OnAttach() override;
    void OnSize(int width, int height) override;

 private:
    CConvPulrec& m_channel;
    QString m_path;  // of the channel's set-up file
    CAScanPainter2 m_aScan;
};

#include "base/Png.h"

#include <QtEndian>
#include <array>
#include <span>

namespace {

constexpr int PngEffort = 4;  // of 9; the usual 6 takes five times as long and saves a tenth

constexpr auto CrcTable = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < table.size(); ++byte) {
        table[byte] = byte;
        for (int bit = 0; bit < 8; ++bit) table[byte] = (table[byte] >> 1) ^ (table[byte] & 1 ? 0xEDB88320 : 0);
    }
    return table;
}();

QByteArray BigEndian(uint32_t value) {
    QByteArray bytes(4, 0);
    qToBigEndian(value, bytes.data());
    return bytes;
}

void AppendChunk(QByteArray& png, QByteArrayView type, QByteArrayView data) {
    png.append(BigEndian(uint32_t(data.size()))).append(type).append(data);
    uint32_t crc = ~0u;
    for (const QByteArrayView part : {type, data})
        for (const char byte : part) crc = CrcTable[uint8_t(crc) ^ uint8_t(byte)] ^ (crc >> 8);
    png.append(BigEndian(~crc));
}

// Each row begins with a 0, which says that it isn't filtered.
QByteArray ListRows(const QImage& picture) {
    const bool alpha = picture.hasAlphaChannel();
    const int width = picture.width();
    QByteArray rows(picture.height() * (1 + qsizetype{width} * (alpha ? 4 : 3)), Qt::Uninitialized);
    char* to = rows.data();
    for (int y = 0; y < picture.height(); ++y) {
        *to++ = 0;
        for (const QRgb pixel : std::span(reinterpret_cast<const QRgb*>(picture.scanLine(y)), size_t(width))) {
            for (const int part : {qRed(pixel), qGreen(pixel), qBlue(pixel)}) *to++ = char(part);
            if (alpha) *to++ = char(qAlpha(pixel));
        }
    }
    return rows;
}

}  // namespace

QByteArray MakePng(const QImage& picture) {
    constexpr char BitsOfAPart = 8, Rgb = 2, Rgba = 6;
    const bool alpha = picture.hasAlphaChannel();
    const QByteArray packed =
        qCompress(ListRows(picture.convertToFormat(alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32)), PngEffort);
    constexpr qsizetype QtHead = 4;  // the unpacked length, before zlib's stream
    if (packed.size() <= QtHead) return {};

    const char form[] = {BitsOfAPart, alpha ? Rgba : Rgb, 0, 0, 0};  // deflated, usual filters, not interlaced
    QByteArray png = "\x89PNG\r\n\x1A\n";
    AppendChunk(
        png, "IHDR",
        BigEndian(uint32_t(picture.width())) + BigEndian(uint32_t(picture.height())) + QByteArray(form, sizeof form));
    AppendChunk(png, "IDAT", QByteArrayView(packed).sliced(QtHead));
    AppendChunk(png, "IEND", {});
    return png;
}

#include "report/WordReport.h"

#include <QRandomGenerator>

#include "base/Png.h"
#include "platform/ZipStore.h"
#include "report/WordText.h"

namespace report {
namespace {

const QString ContentTypes =
    QStringLiteral(
        R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)"
        R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
        R"(<Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/>)"
        R"(<Override PartName="/word/document.xml" ContentType="%1.document.main+xml"/>)"
        R"(<Override PartName="/word/settings.xml" ContentType="%1.settings+xml"/>)"
        R"(<Override PartName="/word/header1.xml" ContentType="%1.header+xml"/></Types>)")
        .arg("application/vnd.openxmlformats-officedocument.wordprocessingml");

QString Relationship(const QString& id, const QString& type, const QString& target) {
    return QStringLiteral(R"(<Relationship Id="%1" Type="%2/%3" Target="%4"/>)")
        .arg(id, RelationshipsNamespace, type, target);
}

QString Relationships(const QString& all) {
    return R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)" + all +
           "</Relationships>";
}

QString RandomBytes(int count) {
    QByteArray bytes(count, 0);
    for (char& byte : bytes) byte = char(QRandomGenerator::system()->bounded(256));
    return QString::fromLatin1(bytes.toBase64());
}

// Nobody is to know the password, so none is made: random bytes stand for its hash.
QString Settings() {
    return WordPart("settings",
                    QStringLiteral(R"(<w:view w:val="print"/><w:revisionView w:markup="0"/><w:trackRevisions/>)"
                                   R"(<w:documentProtection w:edit="trackedChanges" w:enforcement="1" )"
                                   R"(w:cryptProviderType="rsaAES" w:cryptAlgorithmClass="hash" )"
                                   R"(w:cryptAlgorithmType="typeAny" w:cryptAlgorithmSid="14" )"
                                   R"(w:cryptSpinCount="100000" w:hash="%1" w:salt="%2"/>)")
                        .arg(RandomBytes(64), RandomBytes(16)));
}

ZipEntry XmlEntry(const QString& name, const QString& xml) {
    return {name, R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)" + xml.toUtf8()};
}

}  // namespace

WriteResult SaveForWord(const Content& content, const QString& path) {
    FileWriter file(path);
    if (!file.Ok()) return WriteResult::Failed(file.Reason());

    const WordText text = MakeWordText(content);
    std::vector<ZipEntry> entries = {
        XmlEntry("[Content_Types].xml", ContentTypes),
        XmlEntry("_rels/.rels", Relationships(Relationship("document", "officeDocument", "word/document.xml"))),
        XmlEntry("word/document.xml", text.document),
        XmlEntry("word/header1.xml", text.pageNumbers),
        XmlEntry("word/settings.xml", Settings()),
    };
    QString links =
        Relationship("settings", "settings", "settings.xml") + Relationship(PageNumbersId, "header", "header1.xml");
    for (size_t i = 0; i < text.images.size(); ++i) {
        const QByteArray png = MakePng(text.images[i]);
        if (png.isEmpty()) return WriteResult::Failed();
        const QString name = "media/" + ImageId(i) + ".png";
        entries.push_back({"word/" + name, png, false});
        links += Relationship(ImageId(i), "image", name);
    }
    entries.push_back(XmlEntry("word/_rels/document.xml.rels", Relationships(links)));

    ZipStore::WriteEntries(file, entries);
    return file.Commit();
}

}  // namespace report

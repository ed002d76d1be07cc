#include "ui/FSTree.h"

#include <QFileInfo>
#include <QHeaderView>
#include <QStorageInfo>
#include <QTreeWidget>

#include "platform/Paths.h"
#include "ui/Icons.h"
#include "ui/TouchList.h"

namespace {

constexpr QSize IconSize(20, 18);
constexpr int PathRole = Qt::UserRole;
constexpr int PlacesTimer = 1;
constexpr int PlacesInterval = 3000;  // ms; a memory stick shows up by itself

QString PathOf(const QTreeWidgetItem& item) {
    return item.data(0, PathRole).toString();
}

QString WithoutEndSlash(QString path) {
    while (path.endsWith('\\') && path.size() > 3) path.chop(1);
    return path;
}

bool IsSamePath(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

bool IsInside(const QString& path, const QString& folder) {
    const QString start = folder.endsWith('\\') ? folder : folder + '\\';
    return IsSamePath(path, folder) || path.startsWith(start, Qt::CaseInsensitive);
}

QTreeWidgetItem* MakeItem(const QString& name, const QString& path) {
    auto* item = new QTreeWidgetItem({name});
    item->setData(0, PathRole, path);
    QIcon folder;
    for (const QIcon::Mode mode : {QIcon::Normal, QIcon::Selected}) folder.addPixmap(LoadIcon(194, IconSize), mode);
    item->setIcon(0, folder);
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    return item;
}

struct Place {
    QString name, path;
};

// Drives of the user: what is mounted for him, not what the system is made of.
std::vector<Place> FindPlaces() {
    const QString data = Paths::Known(KnownFolder::DataRoot);
    std::vector<Place> places = {{Paths::FileName(data), data}, {"C:", "C:\\"}};
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes()) {
        const QString root = volume.rootPath();
        const bool forUser = root.startsWith("/media/") || root.startsWith("/run/media/") || root.startsWith("/mnt/");
        if (forUser && volume.isReady()) places.push_back({volume.displayName(), Paths::FromNative(root)});
    }
    for (Place& place : places)
        if (place.name.contains('/')) place.name = place.name.section('/', -1);
    return places;
}

}  // namespace

CFSTree::CFSTree() : m_tree(new QTreeWidget) {
    MakeTouchable(*m_tree);
    m_tree->setHeaderHidden(true);
    m_tree->setUniformRowHeights(true);
    m_tree->setIndentation(22);
    m_tree->setIconSize(IconSize);
    m_tree->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    SetInner(m_tree, m_tree->viewport());

    QObject::connect(m_tree, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) {
        ReadFolders(*item);
        FitColumn();
    });
    // The little triangle is too small for a glove: touching a folder opens it too.
    QObject::connect(m_tree, &QTreeWidget::itemClicked, this, [](QTreeWidgetItem* item) { item->setExpanded(true); });
    // A touch below the folders changes nothing, so the folder must go on looking chosen.
    QObject::connect(m_tree, &QTreeWidget::itemSelectionChanged, this, [this] {
        QTreeWidgetItem* item = m_tree->currentItem();
        if (item && m_tree->selectedItems().isEmpty()) item->setSelected(true);
    });
    QObject::connect(m_tree, &QTreeWidget::currentItemChanged, this, [this] { NotifyParent(CmdSelectionChanged); });
}

void CFSTree::OnAttach() {
    ReadPlaces();
    SetTimer(PlacesTimer, PlacesInterval);
}

void CFSTree::OnTimer(int id) {
    if (id == PlacesTimer && isVisible()) ReadPlaces();
}

// Rows reach over the whole width; long names scroll sideways instead of being cut.
void CFSTree::FitColumn() {
    const QAbstractItemView& view = *m_tree;
    m_tree->header()->setMinimumSectionSize(view.sizeHintForColumn(0));
}

void CFSTree::Refresh() {
    ReadPlaces();
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it)
        if ((*it)->isExpanded()) ReadFolders(**it);
}

void CFSTree::ReadPlaces() {
    const std::vector<Place> places = FindPlaces();
    for (int i = m_tree->topLevelItemCount(); i-- > 0;) {
        const QString path = PathOf(*m_tree->topLevelItem(i));
        const bool gone = std::none_of(places.begin(), places.end(), [&](const Place& p) { return p.path == path; });
        if (gone) delete m_tree->takeTopLevelItem(i);
    }
    for (size_t i = 0; i < places.size(); ++i) {
        const int row = static_cast<int>(i);
        const QTreeWidgetItem* there = m_tree->topLevelItem(row);
        if (!there || PathOf(*there) != places[i].path)
            m_tree->insertTopLevelItem(row, MakeItem(places[i].name, places[i].path));
    }
    FitColumn();
}

// Keeps the items of folders that are still there, so that opened branches stay open.
void CFSTree::ReadFolders(QTreeWidgetItem& item) {
    const QString path = PathOf(item);
    const QStringList names = Paths::FindFolders(path);
    for (int i = item.childCount(); i-- > 0;)
        if (!names.contains(item.child(i)->text(0))) delete item.takeChild(i);
    for (int i = 0; i < names.size(); ++i) {
        const QTreeWidgetItem* there = item.child(i);
        if (!there || there->text(0) != names[i]) item.insertChild(i, MakeItem(names[i], Paths::Join(path, names[i])));
    }
    if (names.isEmpty()) item.setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicator);
}

QString CFSTree::GetItemPath() const {
    const QTreeWidgetItem* item = m_tree->currentItem();
    return item ? PathOf(*item) : QString();
}

// The place that lies nearest to the folder.
QTreeWidgetItem* CFSTree::FindPlace(const QString& path) const {
    QTreeWidgetItem* best = nullptr;
    for (int i = 0; i < m_tree->topLevelItemCount(); ++i) {
        QTreeWidgetItem* place = m_tree->topLevelItem(i);
        if (IsInside(path, PathOf(*place)) && (!best || PathOf(*place).size() > PathOf(*best).size())) best = place;
    }
    return best;
}

bool CFSTree::SelectPath(const QString& path) {
    const QString wanted = WithoutEndSlash(path);
    if (wanted.isEmpty() || !Paths::FolderExists(wanted)) return false;
    QTreeWidgetItem* item = FindPlace(wanted);
    while (item && !IsSamePath(PathOf(*item), wanted)) {
        // A link could lead round in circles.
        if (item->parent() && QFileInfo(Paths::ToNative(PathOf(*item))).isSymLink()) return false;
        ReadFolders(*item);
        QTreeWidgetItem* next = nullptr;
        for (int i = 0; i < item->childCount() && !next; ++i)
            if (IsInside(wanted, PathOf(*item->child(i)))) next = item->child(i);
        item = next;
    }
    if (!item) return false;
    for (QTreeWidgetItem* above = item->parent(); above; above = above->parent()) above->setExpanded(true);
    m_tree->setCurrentItem(item);
    m_tree->scrollToItem(item);
    return true;
}

/*
 * Holds the sentences and labels of the asset library in Chinese and English, and hands them out
 * through t(). The lists, previews, project changes and the screen take their wording from here,
 * and the upload dialog borrows the names of the asset kinds. Callers pass a key and, where the
 * sentence has places in braces, the values for them: t("project.added", { name }) fills in
 * {name}. The texts for refused requests and most of those in the upload dialog are kept in tables
 * of their own.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Some keys are put together by the callers, so a search for the whole key won't find their use:
 * the screen builds "scope.library" and "filter.scene" from the chosen values, and the upload
 * dialog uses a kind such as "prop" as the key itself. Both languages of an entry need the same
 * names in braces. The entry "and" brings its own spacing, since it is put between shot numbers as
 * it stands: shots 1 and 3 become "1, 3" in English. Counts are worded to fit any number, as in
 * "Projects: 1".
 */
export const t = defineTexts({
  title: { "zh-CN": "短剧素材库", "en-US": "Drama assets" },
  back: { "zh-CN": "返回", "en-US": "Back" },
  upload: { "zh-CN": "上传素材", "en-US": "Upload" },
  search: { "zh-CN": "搜索素材", "en-US": "Search assets" },

  "scope.label": { "zh-CN": "素材范围", "en-US": "Which assets" },
  "scope.library": { "zh-CN": "我的素材库", "en-US": "My library" },
  "scope.project": { "zh-CN": "当前项目", "en-US": "This project" },
  "filter.label": { "zh-CN": "素材类型", "en-US": "Kind of asset" },
  "filter.all": { "zh-CN": "全部", "en-US": "All" },
  "filter.character": { "zh-CN": "角色与主体", "en-US": "Characters" },
  "filter.scene": { "zh-CN": "场景", "en-US": "Scenes" },
  character: { "zh-CN": "角色", "en-US": "Character" },
  subject: { "zh-CN": "主体", "en-US": "Subject" },
  prop: { "zh-CN": "道具", "en-US": "Prop" },
  scene: { "zh-CN": "场景", "en-US": "Scene" },

  added: { "zh-CN": "{count} 项素材已加入当前项目", "en-US": "{count} in this project" },
  kept: { "zh-CN": "素材跨项目保留，可随时复用", "en-US": "Assets stay here for all your projects" },
  shown: { "zh-CN": "{count} 项素材", "en-US": "{count} shown" },

  reading: { "zh-CN": "正在读取素材…", "en-US": "Reading the assets…" },
  "reading.noService": {
    "zh-CN": "素材服务尚未连接，请重新打开工作台。",
    "en-US": "The assets can't be read. Open the application again.",
  },
  retry: { "zh-CN": "重新加载", "en-US": "Try again" },
  noMatch: {
    "zh-CN": "没有匹配的素材，试试其他名称或筛选。",
    "en-US": "No asset matches. Try another name or filter.",
  },
  empty: {
    "zh-CN": "还没有保存的素材。上传参考图，或在图片制作中一键入库。",
    "en-US": "No assets yet. Upload a reference, or add a picture that you made in the image studio.",
  },

  revision: { "zh-CN": "第 {revision} 版设定", "en-US": "Settings, version {revision}" },
  details: { "zh-CN": "查看{name}详情", "en-US": "Show {name}" },
  add: { "zh-CN": "添加到当前项目", "en-US": "Add to project" },
  attached: { "zh-CN": "已加入项目", "en-US": "In project" },
  remove: { "zh-CN": "移出当前项目", "en-US": "Remove from project" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
  "delete.named": { "zh-CN": "从素材库删除{name}", "en-US": "Delete {name} from the library" },

  choose: {
    "zh-CN": "选择素材，预览图片或查看使用它的项目。",
    "en-US": "Choose an asset to see it and the projects that use it.",
  },
  location: { "zh-CN": "文件位置", "en-US": "Show file" },
  "location.failed": { "zh-CN": "暂时无法打开文件位置。", "en-US": "The file can't be shown right now." },
  "bible.scene": { "zh-CN": "场景设定", "en-US": "Scene settings" },
  "bible.character": { "zh-CN": "角色 / 场景设定", "en-US": "Character settings" },

  usage: { "zh-CN": "使用此素材的项目", "en-US": "Projects that use it" },
  "usage.reading": { "zh-CN": "正在查找项目…", "en-US": "Looking for projects…" },
  "usage.noService": { "zh-CN": "项目关联暂不可用。", "en-US": "The projects can't be looked up." },
  "usage.failed": {
    "zh-CN": "项目关联读取失败，请重新选择素材重试。",
    "en-US": "The projects couldn't be read. Choose the asset again to retry.",
  },
  "usage.none": { "zh-CN": "尚未用于任何项目", "en-US": "No project uses it yet" },
  "usage.count": { "zh-CN": "{count} 个项目", "en-US": "Projects: {count}" },
  "usage.choose": { "zh-CN": "选择并打开使用此素材的项目", "en-US": "Open a project that uses this asset" },
  "usage.first": { "zh-CN": "选择项目并打开…", "en-US": "Open a project…" },
  "usage.shots": { "zh-CN": "{count} 个镜头", "en-US": "shots: {count}" },
  "usage.pictures": { "zh-CN": "{count} 张画布图片", "en-US": "canvas pictures: {count}" },
  "usage.asset": { "zh-CN": "项目素材", "en-US": "project asset" },

  "preview.film": { "zh-CN": "视频素材", "en-US": "Video" },
  "preview.file": { "zh-CN": "素材文件", "en-US": "File" },
  "preview.reading": { "zh-CN": "正在加载预览…", "en-US": "Loading…" },
  "preview.none": { "zh-CN": "预览暂不可用", "en-US": "No preview" },

  "project.noService": {
    "zh-CN": "项目素材服务尚未连接，请重试。",
    "en-US": "The project's assets can't be changed right now. Try again.",
  },
  "project.added": {
    "zh-CN": "已将「{name}」加入当前项目，可返回分镜引用。",
    "en-US": "“{name}” is in the project. You can refer to it in the shots.",
  },
  "project.inShots": {
    "zh-CN": "以后生成这些镜头时会参考「{name}」：{shots}",
    "en-US": "New clips of these shots will refer to “{name}”: {shots}",
  },
  "project.leaveOut": { "zh-CN": "不用于这些镜头", "en-US": "Leave it out" },
  and: { "zh-CN": "、", "en-US": ", " },
  "project.removed": { "zh-CN": "已将「{name}」移出当前项目。", "en-US": "“{name}” is no longer in the project." },
  "project.removedButKept": {
    "zh-CN": "已将「{name}」移出当前项目，素材仍保留在库中。",
    "en-US": "“{name}” is no longer in the project. The library keeps it.",
  },
  "remove.title": { "zh-CN": "移出当前项目「{name}」？", "en-US": "Remove “{name}” from the project?" },
  "remove.text": {
    "zh-CN": "解除本项目中的镜头和画布引用；素材库及文件保留",
    "en-US": "Its shots and canvas pictures no longer refer to it. The library and the file stay.",
  },
  "delete.title": { "zh-CN": "从素材库删除「{name}」？", "en-US": "Delete “{name}” from the library?" },
  "delete.text": {
    "zh-CN": "删除后不再出现在我的素材库。已有项目保留素材和镜头引用，本地文件也会保留。",
    "en-US": "It disappears from your library. Projects that use it keep it, and the file stays.",
  },
  "delete.confirm": { "zh-CN": "从素材库删除", "en-US": "Delete from library" },
  "delete.noService": { "zh-CN": "素材管理服务尚未连接", "en-US": "Assets can't be deleted right now." },
  "delete.done": {
    "zh-CN": "已将「{name}」从素材库删除。已有项目仍可使用。",
    "en-US": "“{name}” is deleted from the library. Projects that use it keep it.",
  },
  "delete.doneUnread": {
    "zh-CN": "已删除。列表刷新失败，请重新加载。",
    "en-US": "It is deleted, but the list couldn't be read again. Try again.",
  },
});

/*
 * Holds the wording of the HTML studio in Chinese and English, and gives the panel's other files
 * one function to get it by key. Names in braces are places for values, which the caller passes as
 * an object with fields of the same names. Texts are looked up when something is drawn or said
 * rather than kept as constants; the status line even stores a function and calls it at each
 * render, so that it follows a change of language. Code that only passes a text on, such as a
 * refusal or a caption, takes the key, and the lookup happens at the end.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Both languages of an entry must name the same places in braces, because callers pass one set of
 * values for either. Some keys are reached through other names: the toolbar joins "edit", "file"
 * and "device" with "Menu", and uses the keys of previewSizes as labels, so a new preview size
 * needs an entry here too. The texts "unplaced", "buildFailed" and "pageUnchanged" are shown alone
 * for a redrawn page, but otherwise stand in the {reason} of "notIntoProject", so they have to
 * read well in both places. For "builtFrom", two changed files arrive as one {name}, such as
 * "a.ts, b.ts".
 */
export const t = defineTexts({
  title: { "zh-CN": "HTML Studio", "en-US": "HTML Studio" },
  subtitle: {
    "zh-CN": "直接在页面上改文字、换图片，另存为修改版",
    "en-US": "Change texts and pictures right on the page, and save a copy",
  },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },
  editMenu: { "zh-CN": "编辑", "en-US": "Edit" },
  fileMenu: { "zh-CN": "文件", "en-US": "File" },
  deviceMenu: { "zh-CN": "预览尺寸", "en-US": "Preview size" },
  choose: { "zh-CN": "选择 HTML", "en-US": "Choose HTML" },
  chooseOther: { "zh-CN": "选择其他 HTML", "en-US": "Choose another HTML file" },
  startEditing: { "zh-CN": "开始编辑", "en-US": "Start editing" },
  stopEditing: { "zh-CN": "退出编辑", "en-US": "Stop editing" },
  replace: { "zh-CN": "替换图片", "en-US": "Replace picture" },
  save: { "zh-CN": "保存修改版", "en-US": "Save edited copy" },
  saveIntoProject: { "zh-CN": "保存到项目", "en-US": "Save to the project" },
  saving: { "zh-CN": "正在保存...", "en-US": "Saving..." },
  discard: { "zh-CN": "放弃修改", "en-US": "Discard changes" },
  discardQuestion: { "zh-CN": "放弃还没保存的修改？", "en-US": "Discard the unsaved changes?" },
  keep: { "zh-CN": "继续编辑", "en-US": "Keep editing" },
  reveal: { "zh-CN": "所在文件夹", "en-US": "Show in folder" },
  publish: { "zh-CN": "发布", "en-US": "Publish" },
  publishHint: { "zh-CN": "交给 Cloudflare 发布工作台", "en-US": "Hand over to Cloudflare publishing" },
  refresh: { "zh-CN": "刷新预览", "en-US": "Reload preview" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  desktop: { "zh-CN": "桌面", "en-US": "Desktop" },
  tablet: { "zh-CN": "平板", "en-US": "Tablet" },
  mobile: { "zh-CN": "手机", "en-US": "Phone" },
  desktopPreview: { "zh-CN": "桌面预览", "en-US": "Desktop preview" },
  tabletPreview: { "zh-CN": "平板预览", "en-US": "Tablet preview" },
  mobilePreview: { "zh-CN": "手机预览", "en-US": "Phone preview" },
  frame: { "zh-CN": "页面预览", "en-US": "Page preview" },
  emptyOverlay: { "zh-CN": "选择一个 HTML 页面", "en-US": "Choose an HTML page" },
  errorOverlay: { "zh-CN": "无法显示这个页面", "en-US": "This page can't be shown" },
  noFile: { "zh-CN": "尚未选择 HTML", "en-US": "No HTML file chosen" },
  stateSaving: { "zh-CN": "保存中", "en-US": "Saving" },
  stateUnsaved: { "zh-CN": "待保存", "en-US": "Unsaved" },
  stateEditing: { "zh-CN": "编辑中", "en-US": "Editing" },
  stateSaved: { "zh-CN": "已保存", "en-US": "Saved" },
  stateEmpty: { "zh-CN": "未选择文件", "en-US": "No file" },
  stateLoading: { "zh-CN": "载入中", "en-US": "Loading" },
  stateReady: { "zh-CN": "已载入", "en-US": "Loaded" },
  stateUnbuilt: { "zh-CN": "尚未生成", "en-US": "Not built yet" },
  stateError: { "zh-CN": "载入失败", "en-US": "Failed to load" },
  captionEmpty: { "zh-CN": "尚未选择文件", "en-US": "No file chosen" },
  captionLoading: { "zh-CN": "正在载入预览...", "en-US": "Loading preview..." },
  captionReady: { "zh-CN": "预览已载入", "en-US": "Preview loaded" },
  captionError: { "zh-CN": "预览需要处理", "en-US": "Preview needs attention" },
  editingHint: {
    "zh-CN": "点击文字直接修改，点击图片替换。脚本生成的内容不能编辑。",
    "en-US": "Click a text to change it, or a picture to replace it. What scripts add can't be edited.",
  },
  redrawnTitle: { "zh-CN": "这个页面会自己重画内容", "en-US": "This page draws its content again" },
  redrawn: {
    "zh-CN":
      "页面自带的脚本会在浏览器里把原来的内容画回来，另存的修改版可能不显示你的修改。要让修改生效，请改生成它的源文件。",
    "en-US":
      "In the browser, its own scripts put the original content back, so an edited copy may not show your changes. To make them last, change the source files that it was built from.",
  },
  redrawnByProject: {
    "zh-CN": "它由项目“{project}”生成。保存时会直接修改项目的源文件，再运行 {command} 重新生成页面。",
    "en-US":
      "It is built from the project “{project}”. Saving changes the project's source files, and then runs {command} to build the page again.",
  },
  placeQuestion: { "zh-CN": "修改要保存到哪里？", "en-US": "Where should your changes go?" },
  removedTitle: { "zh-CN": "保存在这里的修改可能会丢失", "en-US": "Changes that are saved here may be lost" },
  removed: {
    "zh-CN":
      "这个页面在项目“{project}”的生成文件夹里。修改版也保存在那里，下次运行 {command} 时可能会被删除。要长久保留，请修改项目的源文件。",
    "en-US":
      "This page is in the build folder of the project “{project}”. An edited copy is saved there too, and the next {command} may delete it. To keep your changes, make them in the project's source files.",
  },
  copyOrProject: {
    "zh-CN":
      "这个页面由项目“{project}”生成。保存到项目会直接修改它的源文件，再运行 {command} 重新生成页面。修改版则保存在页面旁边，下次生成时可能会被删除。",
    "en-US":
      "This page is built from the project “{project}”. Saving to the project changes its source files and runs {command}. An edited copy is saved beside the page, and the next build may delete it.",
  },
  intoCopy: { "zh-CN": "另存修改版", "en-US": "An edited copy" },
  intoProject: { "zh-CN": "保存到项目", "en-US": "The project" },
  notIntoProject: {
    "zh-CN": "没能存进项目，可以改为保存修改版。{reason}",
    "en-US": "Your changes aren't in the project, but you can save an edited copy. {reason}",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  editAnyway: { "zh-CN": "仍然编辑", "en-US": "Edit anyway" },
  unbuilt: {
    "zh-CN": "这个页面属于项目“{project}”，需要先生成。生成时会安装依赖，再运行 {command}。",
    "en-US":
      "This page belongs to the project “{project}”, which has to build it first. Building installs its packages and runs {command}.",
  },
  build: { "zh-CN": "生成并显示", "en-US": "Build and show" },
  notBuilt: { "zh-CN": "页面没有生成成功：{reason}", "en-US": "The page wasn't built: {reason}" },
  building: { "zh-CN": "正在生成页面...", "en-US": "Building the page..." },
  stop: { "zh-CN": "停止", "en-US": "Stop" },
  buildStopped: {
    "zh-CN": "已停止，源文件没有改动。你的修改还在页面上。",
    "en-US": "Stopped. The source files are unchanged, and your changes are still on the page.",
  },
  buildFailed: {
    "zh-CN": "页面没有生成成功，源文件已恢复，你的修改还在页面上：{reason}",
    "en-US": "The page wasn't built. The source files are restored, and your changes are still on the page: {reason}",
  },
  pageUnchanged: {
    "zh-CN": "生成已完成，但这个页面没有变化。源文件已恢复，你的修改还在页面上。",
    "en-US":
      "The build ended without changing this page. The source files are restored, and your changes are still on the page.",
  },
  unplaced: {
    "zh-CN": "在源文件里无法确定这一处的位置，什么都没有保存。请把它改回原样，或在会话里让助手修改：{reason}",
    "en-US":
      "This has no certain place in the source files, so nothing was saved. Change it back, or ask for it in a conversation: {reason}",
  },
  alikeTitle: { "zh-CN": "页面上有 {count} 处会一起改变", "en-US": "{count} places on the page will change" },
  alike: {
    "zh-CN": "“{text}”在这个页面上出现了 {count} 次。保存到项目会把它们全部改掉。",
    "en-US": "This page shows “{text}” {count} times. Saving to the project changes all of them.",
  },
  changeAll: { "zh-CN": "全部修改", "en-US": "Change all" },
  builtFrom: { "zh-CN": "已修改 {name}，页面已重新生成", "en-US": "Changed {name} and built the page again" },
  notHtml: { "zh-CN": "当前仅支持 .html 和 .htm 文件。", "en-US": "Only .html and .htm files are supported." },
  notHtmlToPublish: {
    "zh-CN": "当前仅支持发布 .html 和 .htm 文件。",
    "en-US": "Only .html and .htm files can be published.",
  },
  saveFirst: { "zh-CN": "请先保存当前修改。", "en-US": "Save your changes first." },
  loadFailed: {
    "zh-CN": "无法显示这个页面。请重试或选择其他 HTML。",
    "en-US": "This page can't be shown. Try again or choose another HTML file.",
  },
  loadTimedOut: {
    "zh-CN": "预览载入超时。请重试或选择其他 HTML。",
    "en-US": "The preview took too long to load. Try again or choose another HTML file.",
  },
  readFailed: { "zh-CN": "无法读取这个页面：{reason}", "en-US": "This page can't be read: {reason}" },
  earlierKept: {
    "zh-CN": "之前的修改版保留为 {name}",
    "en-US": "The earlier edited copy is kept as {name}",
  },
  originalChanged: {
    "zh-CN": "你编辑期间，原文件也被改动过。修改版里没有那些改动。",
    "en-US": "The original was changed while you were editing. Your edited copy doesn't have those changes.",
  },
  saveFailed: { "zh-CN": "保存修改版失败：{reason}", "en-US": "The edited copy wasn't saved: {reason}" },
  pictureFailed: { "zh-CN": "图片读取失败：{reason}", "en-US": "The picture can't be read: {reason}" },
  nothingEditable: {
    "zh-CN": "当前页面没有可编辑的文本或图片。",
    "en-US": "This page has no texts or pictures that can be edited.",
  },
  editorNotReady: { "zh-CN": "编辑能力尚未就绪。", "en-US": "The editor isn't ready yet." },
  previewUnreachable: {
    "zh-CN": "无法连接当前预览，请刷新后重试。",
    "en-US": "The preview doesn't respond. Reload it and try again.",
  },
  notPicture: {
    "zh-CN": "仅支持 PNG、JPEG、WebP、GIF 和 BMP 图片。",
    "en-US": "Only PNG, JPEG, WebP, GIF and BMP pictures are supported.",
  },
  pageCrashed: { "zh-CN": "页面已崩溃，请重新加载。", "en-US": "The page has crashed. Load it again." },
  pageLeft: {
    "zh-CN": "页面自己跳转到了别处。重试后可以继续编辑。",
    "en-US": "The page went to another address. Try again to go on editing.",
  },
});

/**
 * Taken from the first parameter of t, so an entry added above becomes a valid key without a
 * second list, and a removed one fails the type check wherever it is still used. Functions such as
 * say and refuse, and the toolbar's captions, use this type to accept a key instead of finished
 * text. A plain string doesn't fit it, which keeps untranslated words out of the status line,
 * except as the reason that is put into a text.
 */
export type TextKey = Parameters<typeof t>[0];

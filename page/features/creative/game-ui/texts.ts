/*
 * Holds the wording of the game art panel in Chinese and English, from the generator and its
 * results through the slicer and the cut-out assets to the board. The table goes through
 * defineTexts once, when the module loads, and the rest of the program gets the function t and the
 * type of its keys. An entry pairs both languages under one key, so a change of meaning has to be
 * made twice, side by side. Words in braces, such as {name} or {reason}, are places for values and
 * are spelled the same in both languages.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * Some texts quote others, so they have to change together: becomesReference names the mode in
 * modeEdit, and the Chinese originalEmpty, dropHint and transparentEmpty quote exportAll,
 * asReference and original. Hints also describe behaviour that lives in code: sliceHint promises
 * that Alt and drag selects several, which the slicer decides by altKey. A test of the slicer
 * looks for part of the Chinese fourNumbers. Keys that read alike in one language can differ in
 * the other, as generation and generate do in Chinese, so they can't be merged. Keys with a hyphen
 * need their quotes.
 */
export const t = defineTexts({
  title: { "zh-CN": "Game-UI-Panel 素材生成器", "en-US": "Game-UI-Panel" },
  subtitle: {
    "zh-CN": "生成 Figma-ready UI 界面与可切图资产：文生图、图生图/改图、批量图集。",
    "en-US": "Make game screens and assets, and cut them into pieces",
  },
  sprites: { "zh-CN": "精灵动画", "en-US": "Sprite animation" },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },

  generation: { "zh-CN": "AI 生成", "en-US": "Generate" },
  parameters: { "zh-CN": "参数面板", "en-US": "Settings" },
  mode: { "zh-CN": "模式", "en-US": "Mode" },
  modeGenerate: { "zh-CN": "文生图", "en-US": "From words" },
  modeEdit: { "zh-CN": "图生图 / 改图", "en-US": "Change a picture" },
  template: { "zh-CN": "风格模板", "en-US": "Template" },
  "ui-screenshot": { "zh-CN": "完整 UI 界面截图", "en-US": "A whole screen" },
  "game-landscape": { "zh-CN": "游戏资产图集（横版）", "en-US": "Game asset sheet (landscape)" },
  "game-portrait": { "zh-CN": "游戏资产图集（竖版）", "en-US": "Game asset sheet (portrait)" },
  "pc-game-site": { "zh-CN": "PC 游戏官网", "en-US": "Website of a PC game" },
  prompt: { "zh-CN": "提示词", "en-US": "Prompt" },
  promptHint: { "zh-CN": "描述要生成的界面 / 资产", "en-US": "Describe the screen or the assets" },
  reference: { "zh-CN": "参考图", "en-US": "Reference" },
  pickReference: { "zh-CN": "选择参考图", "en-US": "Choose a reference" },
  size: { "zh-CN": "尺寸", "en-US": "Size" },
  count: { "zh-CN": "数量", "en-US": "Count" },
  generate: { "zh-CN": "生成", "en-US": "Generate" },
  cost: {
    "zh-CN": "按张计费，费用以当前模型服务的账单为准。",
    "en-US": "Each picture is billed by the model service in use.",
  },

  dropHere: { "zh-CN": "拖拽参考图到这里", "en-US": "Drop a reference here" },
  dropHint: {
    "zh-CN": "用于图生图 / 改图；也可从下方结果点击“用作参考图”。",
    "en-US": "To change it, or to cut it up. A result below can be used as well.",
  },
  noReference: {
    "zh-CN": "可点击选择，或拖拽图片到右侧预览区。",
    "en-US": "Drop a picture on the right, or click there to choose one.",
  },
  chosenReference: { "zh-CN": "已选择：{name}", "en-US": "Chosen: {name}" },
  becomesReference: {
    "zh-CN": "切换到“图生图 / 改图”后，将作为本次改图参考图。",
    "en-US": "Cut it up, or choose the mode “Change a picture” to change it.",
  },
  isReference: { "zh-CN": "将作为本次改图参考图。", "en-US": "This is the picture to change." },
  sliceThis: { "zh-CN": "切此图", "en-US": "Cut this picture" },

  results: { "zh-CN": "图库", "en-US": "Results" },
  noResults: { "zh-CN": "暂无结果。", "en-US": "No results yet." },
  generating: { "zh-CN": "生成中...", "en-US": "Generating..." },
  failedItem: { "zh-CN": "失败：{reason}", "en-US": "Failed: {reason}" },
  unknownError: { "zh-CN": "未知错误", "en-US": "unknown error" },
  download: { "zh-CN": "下载", "en-US": "Download" },
  asReference: { "zh-CN": "用作参考图", "en-US": "Use as reference" },
  slice: { "zh-CN": "切图", "en-US": "Cut up" },

  running: {
    "zh-CN": "正在生成...网关较慢时最长约 5 分钟，请耐心等待。",
    "en-US": "Generating... With a slow gateway this takes up to about 5 minutes.",
  },
  done: { "zh-CN": "完成。", "en-US": "Done." },
  partlyDone: {
    "zh-CN": "已完成 {completed} 张，{failed} 张未成功。",
    "en-US": "Images completed: {completed}, failed: {failed}.",
  },
  doneWithoutPictures: {
    "zh-CN": "完成，但没有返回可预览图片。",
    "en-US": "Done, but no picture came back.",
  },
  runFailed: { "zh-CN": "生成失败：{reason}", "en-US": "Generation failed: {reason}" },
  failedShort: { "zh-CN": "生成失败", "en-US": "Generation failed" },
  promptMissing: { "zh-CN": "请输入提示词。", "en-US": "Enter a prompt." },
  referenceMissing: {
    "zh-CN": "改图模式需要填写参考图路径。",
    "en-US": "Choose the picture that should be changed.",
  },
  notPicture: {
    "zh-CN": "请选择 PNG、JPG 或 WebP 图片。",
    "en-US": "Choose a PNG, JPG or WebP picture.",
  },
  referenceFailed: { "zh-CN": "读取参考图失败：{reason}", "en-US": "The reference can't be read: {reason}" },
  downloadFailed: { "zh-CN": "下载失败：{reason}", "en-US": "The download failed: {reason}" },

  slicerTitle: { "zh-CN": "切图工作台", "en-US": "Cutting table" },
  slicerOf: { "zh-CN": "{name}：拖拽新建多个切图框。", "en-US": "{name}: drag to draw boxes." },
  slicerEmpty: {
    "zh-CN": "拖拽新建多个切图框，切出的 PNG 会进入原始资产。",
    "en-US": "Drag to draw boxes. What you cut out becomes an asset.",
  },
  sliceHintEmpty: { "zh-CN": "选择一张图进入切图。", "en-US": "Choose a picture to cut up." },
  sliceReading: { "zh-CN": "正在读取图片...", "en-US": "Reading the picture..." },
  sliceHint: {
    "zh-CN": "拖拽空白处新建框；点框移动，拖控制点缩放，Delete 删除。Alt+拖拽可框选多个。",
    "en-US":
      "Drag on empty space to draw a box. Drag a box to move it, a handle to resize it. Alt and drag selects several.",
  },
  sliceFailed: { "zh-CN": "图片加载失败：{reason}", "en-US": "The picture can't be loaded: {reason}" },
  sliced: { "zh-CN": "已切出 {count} 个原始资产。", "en-US": "{count} assets have been cut out." },
  addBox: { "zh-CN": "新建框", "en-US": "Add a box" },
  exportAll: { "zh-CN": "全部切出", "en-US": "Cut all out" },
  importWorkbench: { "zh-CN": "导入工作台", "en-US": "Put on the board" },
  backToGallery: { "zh-CN": "返回图库", "en-US": "Back to results" },
  boxValues: { "zh-CN": "切图框的位置和大小", "en-US": "Place and size of the box" },
  fourNumbers: {
    "zh-CN": "请输入四个数字，用逗号分开。",
    "en-US": "Enter four numbers, separated by commas.",
  },
  apply: { "zh-CN": "应用", "en-US": "Apply" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },

  assetTabs: { "zh-CN": "切图资产标签页", "en-US": "Kinds of assets" },
  original: { "zh-CN": "原始", "en-US": "Originals" },
  transparent: { "zh-CN": "透明", "en-US": "Transparent" },
  svg: { "zh-CN": "SVG", "en-US": "SVG" },
  originalEmpty: {
    "zh-CN": "在图上画框，再点“全部切出”。",
    "en-US": "Draw boxes on the picture, then cut them all out.",
  },
  transparentEmpty: {
    "zh-CN": "在“原始”中为资产生成透明版。",
    "en-US": "Make transparent versions among the originals.",
  },
  svgEmpty: {
    "zh-CN": "在“原始”中为资产生成 SVG 版，适合色块简单的图标。",
    "en-US": "Make SVG versions among the originals. Plain icons suit best.",
  },
  makeTransparent: { "zh-CN": "生成透明版", "en-US": "Transparent" },
  makeSvg: { "zh-CN": "生成SVG版", "en-US": "SVG" },
  tick: { "zh-CN": "勾选 {name}", "en-US": "Tick {name}" },
  assetName: { "zh-CN": "资产名称", "en-US": "Name of the asset" },
  delete: { "zh-CN": "删除", "en-US": "Delete" },
  downloadTicked: { "zh-CN": "下载已勾选", "en-US": "Download ticked" },
  threshold: { "zh-CN": "去背景容差", "en-US": "Threshold" },
  transparentDone: { "zh-CN": "已生成透明版：{name}", "en-US": "Generated transparent asset: {name}" },
  transparentFailed: { "zh-CN": "生成透明版失败：{reason}", "en-US": "Transparent generation failed: {reason}" },
  svgDone: { "zh-CN": "已生成 SVG 版：{name}", "en-US": "Generated SVG asset: {name}" },
  svgFailed: { "zh-CN": "生成 SVG 版失败：{reason}", "en-US": "SVG generation failed: {reason}" },
  svgTooDetailed: {
    "zh-CN": "此资产不适合程序化 SVG",
    "en-US": "This asset is too detailed to become an SVG",
  },
  tickOriginals: {
    "zh-CN": "请先勾选原始资产，再重新生成透明版。",
    "en-US": "Select original assets before regenerating transparent versions.",
  },
  tickFirst: { "zh-CN": "请先勾选当前资产页中的资产。", "en-US": "Tick some of these assets first." },
  imported: { "zh-CN": "已导入 {count} 个资产到工作台。", "en-US": "{count} assets are on the board." },

  board: { "zh-CN": "工作台", "en-US": "Board" },
  boardHint: {
    "zh-CN": "拖动摆放，拖角缩放，右键打开菜单；按住空格拖动画面，滚轮缩放。",
    "en-US":
      "Drag to arrange, drag a corner to scale, right-click for more. Space and drag moves the board, the wheel zooms.",
  },
  boardEmpty: { "zh-CN": "工作台暂无资产。", "en-US": "The board is empty." },
  downloadAll: { "zh-CN": "全部下载", "en-US": "Download all" },
  downloadedAll: { "zh-CN": "已下载 {count} 个工作台资产。", "en-US": "Downloaded {count} assets of the board." },
  showAll: { "zh-CN": "显示全部（F）", "en-US": "Show everything (F)" },
  duplicate: { "zh-CN": "复制", "en-US": "Duplicate" },
  rename: { "zh-CN": "重命名", "en-US": "Rename" },
  newName: { "zh-CN": "新名称", "en-US": "New name" },
  crop: { "zh-CN": "裁剪", "en-US": "Crop" },
  toTop: { "zh-CN": "置顶", "en-US": "Bring to front" },
  toBottom: { "zh-CN": "置底", "en-US": "Send to back" },
  cropHint: {
    "zh-CN": "拖拽裁剪框，按 Enter 确认或 Esc 取消。",
    "en-US": "Drag the frame. Enter crops, Esc cancels.",
  },
  cropLoading: { "zh-CN": "裁剪图片仍在加载。", "en-US": "The picture is still loading." },
  cropDone: { "zh-CN": "已创建裁剪资产: {name}", "en-US": "Cropped to {name}" },
  pictureFailed: { "zh-CN": "工作台图片加载失败: {name}", "en-US": "A picture on the board can't be loaded: {name}" },
});

/**
 * Read off the first parameter of t, so there is no second list of keys to keep up to date. It
 * exists only for the type checker and leaves nothing at run time. Use it where a key is stored or
 * passed on and turned into words later; a plain string there would lose the check against the
 * parameter.
 */
export type TextKey = Parameters<typeof t>[0];

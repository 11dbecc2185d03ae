/*
 * Holds the wording of the board in Chinese and English, looked up by key through one function.
 * Cards, nodes, the scene filter and the strip of shots take their labels from here. Names in
 * braces are places for values that the caller passes along with the key.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * A name in braces must be the same in both languages and in the call: t("shot", { number: 3 })
 * gives "Shot 3", and sceneOption with number 2, title "Night" and 4 shots gives "2. Night ·
 * shots: 4". The entries scene and scenes are not one word in two numbers: the first names a kind
 * of asset, the second labels the filter. The F in fit is the key that bindViewport listens for,
 * so the two have to change together.
 */
export const t = defineTexts({
  assets: { "zh-CN": "素材", "en-US": "Assets" },
  shots: { "zh-CN": "镜头", "en-US": "Shots" },
  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  board: { "zh-CN": "分镜画布", "en-US": "Storyboard" },

  // Instead of the board
  startTitle: { "zh-CN": "先完成本集剧本", "en-US": "Begin with this episode's script" },
  startText: {
    "zh-CN": "在同一份剧本中整理剧情，再让 AI 提出拆场方案。",
    "en-US": "Write down what happens, then let AI propose scenes and shots.",
  },
  openScript: { "zh-CN": "打开本集剧本", "en-US": "Open the script" },
  noEpisodeTitle: { "zh-CN": "创建下一集", "en-US": "Make an episode" },
  noEpisodeText: {
    "zh-CN": "当前项目没有剧集。新建剧集后再编写剧本和整理分镜。",
    "en-US": "This project has no episodes. Its script and shots begin with one.",
  },
  newEpisode: { "zh-CN": "新建剧集", "en-US": "New episode" },
  planTitle: { "zh-CN": "拆场提案已就绪", "en-US": "The scene plan is ready" },
  previewPlan: { "zh-CN": "预览并采用", "en-US": "Preview and use it" },

  // Nodes
  character: { "zh-CN": "角色", "en-US": "Character" },
  subject: { "zh-CN": "主体", "en-US": "Subject" },
  prop: { "zh-CN": "道具", "en-US": "Prop" },
  scene: { "zh-CN": "场景", "en-US": "Place" },
  addReference: { "zh-CN": "添加{asset}到镜头 {number}", "en-US": "Add {asset} to shot {number}" },
  dropReference: { "zh-CN": "取消{asset}到镜头 {number}", "en-US": "Remove {asset} from shot {number}" },
  emptyPrompt: { "zh-CN": "点击编辑画面与动作", "en-US": "Click to describe picture and action" },
  referencePicture: { "zh-CN": "参考画面", "en-US": "Reference" },
  noPicture: { "zh-CN": "等待画面", "en-US": "No picture yet" },
  editReferences: { "zh-CN": "编辑参考", "en-US": "Edit references" },
  viewRevision: { "zh-CN": "查看修订", "en-US": "View revision" },

  // Scenes and zoom
  scenes: { "zh-CN": "场次", "en-US": "Scene" },
  allScenes: { "zh-CN": "全部场次", "en-US": "All scenes" },
  sceneOption: { "zh-CN": "{number}. {title} · {shots} 镜", "en-US": "{number}. {title} · shots: {shots}" },
  generateScene: { "zh-CN": "生成本场镜头", "en-US": "Generate this scene" },
  zoomIn: { "zh-CN": "放大", "en-US": "Zoom in" },
  zoomOut: { "zh-CN": "缩小", "en-US": "Zoom out" },
  fit: { "zh-CN": "适应画布（F）", "en-US": "Fit the board (F)" },

  // Playing order
  order: { "zh-CN": "镜头顺序", "en-US": "Playing order" },
  addShot: { "zh-CN": "添加镜头", "en-US": "Add a shot" },
  moveLeft: { "zh-CN": "镜头前移", "en-US": "Move the shot earlier" },
  moveRight: { "zh-CN": "镜头后移", "en-US": "Move the shot later" },
});

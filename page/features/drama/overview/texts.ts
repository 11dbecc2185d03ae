import { defineTexts } from "../../../texts/texts.ts";

export const t = defineTexts({
  // Rows
  noCharacters: { "zh-CN": "尚未添加角色或风格参考", "en-US": "No characters or style references yet" },
  noCharactersHint: {
    "zh-CN": "返回“角色与场景”添加素材，或先补充角色说明。",
    "en-US": "Add pictures under “Characters and scenes”, or describe the characters here first.",
  },
  style: { "zh-CN": "视觉风格", "en-US": "Visual style" },
  noScenes: { "zh-CN": "尚未设置场景", "en-US": "No scenes yet" },
  noScenesHint: {
    "zh-CN": "添加背景参考图，或补充地点、时间与空间关系。",
    "en-US": "Add a picture of the background, or describe the place, the time and the space.",
  },
  shotTitle: { "zh-CN": "镜头 {number} · {seconds} 秒 · {mode}", "en-US": "Shot {number} · {seconds} s · {mode}" },
  dialogue: { "zh-CN": "对白：{text}", "en-US": "Dialogue: {text}" },
  noDialogue: { "zh-CN": "未设置对白", "en-US": "No dialogue" },
  noShots: { "zh-CN": "尚未创建分镜", "en-US": "No shots yet" },
  noShotsHint: {
    "zh-CN": "返回短剧制作，创建故事与分镜。",
    "en-US": "Go back to the drama and create its story and shots.",
  },
  projectStyle: { "zh-CN": "项目风格", "en-US": "Project style" },
  noLighting: { "zh-CN": "灯光与风格待补充", "en-US": "Light and style still to be described" },
  noLightingHint: {
    "zh-CN": "可记录光线方向、冷暖关系与情绪基调。",
    "en-US": "Note where the light comes from, how warm it is and the mood it sets.",
  },
  storyMood: { "zh-CN": "故事与场景基调", "en-US": "Tone of story and scenes" },
  noKeywords: {
    "zh-CN": "尚未设置情绪与关键词，可在详情中补充。",
    "en-US": "No mood or keywords yet. Add them in the details.",
  },
  audioToCome: { "zh-CN": "音频待制作", "en-US": "Sound still to be made" },
  audioToComeHint: {
    "zh-CN": "当前是声音创作说明，尚未生成配音或音乐文件。",
    "en-US": "These are notes on the sound. No voices or music have been made yet.",
  },
  cameraTitle: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  hasCamera: {
    "zh-CN": "已保存 3D 运镜预演，可返回分镜继续调整机位。",
    "en-US": "A 3D camera rehearsal is saved. Go back to the shot to adjust it.",
  },
  noCamera: {
    "zh-CN": "未保存 3D 机位；可补充景别、焦段、运镜与衔接要求。",
    "en-US": "No 3D camera yet. Note the framing, the lens, the movement and how the shots connect.",
  },
  continuity: { "zh-CN": "连续性要求", "en-US": "Continuity" },

  // AI
  aiSaved: { "zh-CN": "AI 已补充并保存到当前模块。", "en-US": "The AI has extended this section, and it is saved." },
  aiKeptTyping: {
    "zh-CN": "AI 已补充并保存，保留了你刚输入的说明。",
    "en-US": "The AI's text is saved. What you typed meanwhile is kept here.",
  },
  aiDone: { "zh-CN": "已补充并保存到当前模块。", "en-US": "Extended and saved." },

  // References
  firstFrame: { "zh-CN": "首帧", "en-US": "First frame" },
  lastFrame: { "zh-CN": "尾帧", "en-US": "Last frame" },
  referenceVideo: { "zh-CN": "参考视频", "en-US": "Video reference" },
  scene: { "zh-CN": "场景", "en-US": "Scene" },
  character: { "zh-CN": "角色", "en-US": "Character" },
  referenceImage: { "zh-CN": "参考图", "en-US": "Reference" },
  assetGone: { "zh-CN": "素材不可用", "en-US": "not available" },

  // Metadata
  projectName: { "zh-CN": "项目名称", "en-US": "Project" },
  tone: { "zh-CN": "影片基调", "en-US": "Tone" },
  length: { "zh-CN": "镜头 / 时长", "en-US": "Shots / length" },
  lengthValue: { "zh-CN": "{shots} 镜头 · {seconds} 秒 · {ratio}", "en-US": "{shots} shots · {seconds} s · {ratio}" },
  colours: { "zh-CN": "统一色调", "en-US": "Colours" },
  places: { "zh-CN": "环境背景", "en-US": "Places" },
  toCome: { "zh-CN": "待补充", "en-US": "To be added" },
});

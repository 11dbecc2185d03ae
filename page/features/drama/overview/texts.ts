/*
 * Holds the wording of the overview in Chinese and English: the source of each section's contents,
 * and all other texts under the keys of `t`. Callers pass values for the names in braces, so a
 * placeholder has to be spelled alike in both languages and in the call. Some keys are chosen
 * while running, such as the label of a reference by its role, so a search for `t("firstFrame")`
 * finds no use although the text is needed. The tests of the section contents compare the Chinese
 * wording literally and have to change along with it.
 */
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { defineTexts } from "../../../texts/texts.ts";

/** Where the contents of a section come from. */
export const sectionSource: (section: DramaSettlementSection) => string = defineTexts<DramaSettlementSection>({
  project: { "zh-CN": "项目设置与本集剧本", "en-US": "the project and the episode's script" },
  characters: { "zh-CN": "角色设定与素材", "en-US": "the characters and their assets" },
  environment: { "zh-CN": "场景设定与素材", "en-US": "the places and their assets" },
  storyboard: { "zh-CN": "本集镜头", "en-US": "the episode's shots" },
  lighting: { "zh-CN": "视觉风格", "en-US": "the visual style" },
  keywords: { "zh-CN": "故事、场景与视觉风格", "en-US": "the story, its scenes and the visual style" },
  audio: { "zh-CN": "角色声音设定", "en-US": "the characters' voices" },
  cinematography: { "zh-CN": "3D 运镜与连续性要求", "en-US": "the 3D camera and the rules of continuity" },
});

/**
 * Values go in as the caller formats them. `shotTitle` gets a padded number, so "01", 4.5 and "H3"
 * give "镜头 01 · 4.5 秒 · H3", while `cameraTitle` gets a plain one and gives "镜头 1". `and` is no
 * sentence part but the separator between shot numbers: "01" and "02" become "01、02" inside
 * `usedIn`. `saveText` spells out the number of sections, so it must be reworded when one is added
 * or removed. `toCome` fills any fact that would be empty, whereas a length without shots is shown
 * with zeros.
 */
export const t = defineTexts({
  title: { "zh-CN": "创作总览", "en-US": "Overview" },
  back: { "zh-CN": "返回", "en-US": "Back" },
  save: { "zh-CN": "保存到项目", "en-US": "Save to the project" },
  continue: { "zh-CN": "保存并生成镜头", "en-US": "Save and make the shots" },
  saving: { "zh-CN": "正在保存…", "en-US": "Saving…" },
  unsaved: {
    "zh-CN": "有未保存的补充说明 · 点击“保存到项目”确认保存。",
    "en-US": "Unsaved notes · press “Save to the project” to keep them.",
  },
  details: { "zh-CN": "查看详情 ↗", "en-US": "Details ↗" },

  // Saving
  saveTitle: { "zh-CN": "确认保存到项目", "en-US": "Save to the project?" },
  saveBeforeLeaving: { "zh-CN": "保存补充说明后返回", "en-US": "Save your notes before you leave?" },
  saveText: {
    "zh-CN": "将《{project}》的八个区块说明保存到当前项目。已有图片、分镜与画布继续保留，不重新生成或扣除次数。",
    "en-US":
      "The notes on the eight sections of “{project}” are saved to the project. Pictures, shots and canvas stay as they are; nothing is made again or charged.",
  },
  discard: { "zh-CN": "放弃本次补充并返回", "en-US": "Discard the notes" },
  review: { "zh-CN": "返回核对", "en-US": "Look again" },
  saveConfirm: { "zh-CN": "确认保存", "en-US": "Save" },
  saveAndLeave: { "zh-CN": "保存并返回", "en-US": "Save and leave" },
  savingProject: { "zh-CN": "正在保存项目…", "en-US": "Saving the project…" },
  saved: {
    "zh-CN": "已保存到当前项目 · 可继续查看和补充制作说明。",
    "en-US": "Saved to the project · you can go on reading and adding notes.",
  },

  // The drawer
  closeDrawer: { "zh-CN": "关闭区块预览", "en-US": "Close the section" },
  drawerOf: { "zh-CN": "《{project}》 / 区块预览", "en-US": "{project}" },
  note: { "zh-CN": "补充说明", "en-US": "Notes" },
  noteHint: {
    "zh-CN": "写下大致想法，或留空让 AI 补充…",
    "en-US": "Write down an idea, or leave it empty and let the AI write…",
  },
  from: { "zh-CN": "来自 {source}", "en-US": "From {source}" },
  done: { "zh-CN": "完成查看", "en-US": "Done" },
  adjust: { "zh-CN": "调整镜头", "en-US": "Adjust the shot" },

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
  aiWrite: { "zh-CN": "AI 补充", "en-US": "Let the AI write" },
  aiAgain: { "zh-CN": "重试 AI 补充", "en-US": "Try the AI again" },
  aiRunning: { "zh-CN": "AI 补充中…", "en-US": "The AI is writing…" },
  aiFailed: { "zh-CN": "补充失败 · 可重试", "en-US": "Failed · try again" },
  aiScope: { "zh-CN": "只补充当前模块", "en-US": "Only this section" },
  aiMeanwhile: {
    "zh-CN": "可关闭此页，继续其他模块。",
    "en-US": "You can close this and go on with other sections.",
  },
  aiSaved: { "zh-CN": "AI 已补充并保存到当前模块。", "en-US": "The AI has extended this section, and it is saved." },
  aiKeptTyping: {
    "zh-CN": "AI 已补充并保存，保留了你刚输入的说明。",
    "en-US": "The AI's text is saved. What you typed meanwhile is kept here.",
  },
  aiAdd: { "zh-CN": "加入 AI 写的说明", "en-US": "Add the AI's text" },
  aiDone: { "zh-CN": "已补充并保存到当前模块。", "en-US": "Extended and saved." },

  // References
  noReferences: { "zh-CN": "未绑定参考素材", "en-US": "No references" },
  picture: { "zh-CN": "参考图：{name}", "en-US": "Picture: {name}" },
  pictureUnreadable: { "zh-CN": "{name} · 图片暂不可用", "en-US": "{name} · can't be shown" },
  usedIn: { "zh-CN": "已采用 · 镜头 {shots}", "en-US": "In shots {shots}" },
  and: { "zh-CN": "、", "en-US": ", " },
  unused: { "zh-CN": "未用于本集镜头", "en-US": "In no shot of this episode" },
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
  lengthValue: { "zh-CN": "{shots} 镜头 · {seconds} 秒 · {ratio}", "en-US": "Shots: {shots} · {seconds} s · {ratio}" },
  colours: { "zh-CN": "统一色调", "en-US": "Colors" },
  places: { "zh-CN": "环境背景", "en-US": "Places" },
  toCome: { "zh-CN": "待补充", "en-US": "To be added" },
});

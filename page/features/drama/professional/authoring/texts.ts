/*
 * Gathers the wording for an episode's script, its scene plan, its continuity report and the AI's
 * suggested shot texts, in Chinese and English side by side. Some entries are whole sentences,
 * others are frames with names in braces that take a value. The frames for a task's progress take
 * another entry's wording as their {task}: with "Scene plan" the English ones read "Scene plan
 * under way", "Scene plan failed · …" and "Scene plan is done". So the names of tasks are nouns,
 * and a new one has to fit each of those frames in both languages.
 */
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * Both languages of an entry name the same placeholders, so a renamed one has to change in both
 * and wherever its value is passed in. English puts most counts after a colon, as in "shots:
 * {shots}", so that 1 reads as well as 12 without a plural form. `revisionOfGone` does without the
 * number that `revision` needs, because a shot that has left its episode has none. The lengths 5,
 * 10 and 15 in `lengthAdvice` are plain words here: nothing ties them to the rule that judges a
 * shot's length, so they have to be kept in step by hand.
 */
export const t = defineTexts({
  shot: { "zh-CN": "镜头 {number}", "en-US": "Shot {number}" },
  seconds: { "zh-CN": "{seconds}s", "en-US": "{seconds}s" },

  // Tasks
  plan: { "zh-CN": "智能拆场", "en-US": "Scene plan" },
  continuity: { "zh-CN": "连续性检查", "en-US": "Continuity check" },
  script: { "zh-CN": "分镜整理", "en-US": "Refining of the shots" },
  revision: { "zh-CN": "镜头 {number} 修订", "en-US": "Revision of shot {number}" },
  revisionOfGone: { "zh-CN": "镜头修订", "en-US": "Shot revision" },
  overview: { "zh-CN": "创作总览补充", "en-US": "Creative overview" },
  runs: { "zh-CN": "{task}中", "en-US": "{task} under way" },
  mayLeave: { "zh-CN": "可离开，稍后回来继续", "en-US": "You can leave and come back later" },
  failed: { "zh-CN": "{task}失败 · {reason}", "en-US": "{task} failed · {reason}" },
  done: { "zh-CN": "{task}已完成", "en-US": "{task} is done" },
  doneAndKept: { "zh-CN": "{task}已完成，当前草稿已保留", "en-US": "{task} is done; your draft was kept" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  log: { "zh-CN": "诊断日志", "en-US": "Diagnostic log" },
  view: { "zh-CN": "查看", "en-US": "View" },
  allTasks: { "zh-CN": "查看任务", "en-US": "All tasks" },
  openPlan: { "zh-CN": "查看拆场提案", "en-US": "View the plan" },

  // While the AI is at it
  planning: { "zh-CN": "拆场中", "en-US": "Planning" },
  checking: { "zh-CN": "检查中", "en-US": "Checking" },
  polishing: { "zh-CN": "整理中", "en-US": "Refining" },
  revising: { "zh-CN": "修订中", "en-US": "Revising" },

  // The script
  scriptTitle: { "zh-CN": "本集故事与剧本", "en-US": "Story and script of this episode" },
  scriptHint: { "zh-CN": "人物是谁？在哪里？发生了什么？", "en-US": "Who is in it? Where? What happens?" },
  noScript: { "zh-CN": "先写下本集剧本。", "en-US": "Write this episode's script first." },
  requestPlan: { "zh-CN": "AI 拆场提案", "en-US": "Plan scenes with AI" },
  polish: { "zh-CN": "精修本集分镜", "en-US": "Refine this episode's shots" },

  // The plan
  planTitle: { "zh-CN": "拆场提案", "en-US": "Scene plan" },
  planStatistics: {
    "zh-CN": "{scenes} 场 · {shots} 镜 · {seconds}s",
    "en-US": "Scenes: {scenes} · shots: {shots} · {seconds}s",
  },
  planOutdated: {
    "zh-CN": "剧本或镜头在拆场后有修改，请重新拆场。",
    "en-US": "The script or shots have changed since; ask for a new plan.",
  },
  planDrops: {
    "zh-CN": "采用后，本集已生成的 {count} 个镜头会移出本集。",
    "en-US": "Finished shots that leave this episode if you use the plan: {count}",
  },
  scene: { "zh-CN": "{number}. {title} · {shots} 镜", "en-US": "{number}. {title} · shots: {shots}" },
  adoptPlan: { "zh-CN": "采用提案", "en-US": "Use this plan" },
  planAdopted: { "zh-CN": "已采用", "en-US": "In use" },
  planAgain: { "zh-CN": "重新拆场", "en-US": "Plan again" },
  planTaken: { "zh-CN": "场次与镜头已更新", "en-US": "Scenes and shots are updated" },

  // The continuity report
  reportOutdated: { "zh-CN": "剧本已变化，请重新检查", "en-US": "The script has changed; check again" },
  reportCurrent: { "zh-CN": "本次剧本检查", "en-US": "Judges the script as it is now" },
  reportOld: { "zh-CN": "历史检查结果", "en-US": "An earlier check" },
  reportScope: { "zh-CN": "剧本建议 · 未检查实际视频", "en-US": "Judged from the script; no video was looked at" },
  noIssues: { "zh-CN": "暂未发现需要修改的项目。", "en-US": "Nothing needs to change." },
  lengthFault: { "zh-CN": "这个镜头的时长无法生成", "en-US": "This shot's length can't be generated" },
  lengthAdvice: { "zh-CN": "把时长改为 5、10 或 15 秒。", "en-US": "Change it to 5, 10 or 15 seconds." },
  referenceFault: { "zh-CN": "这个镜头的参考素材无法使用", "en-US": "This shot's references can't be used" },
  referenceAdvice: {
    "zh-CN": "重新选择参考素材和它们的用途。",
    "en-US": "Choose the references and their uses again.",
  },
  sceneFault: { "zh-CN": "场次与现在的镜头不一致", "en-US": "The scenes don't match the shots any more" },
  sceneAdvice: {
    "zh-CN": "拆场之后，镜头有过增减或调整。生成和导出不受影响；想更新场次，可在本集剧本中重新拆场。",
    "en-US":
      "Shots were added, removed or moved since the scenes were planned. The film isn't affected. To update the scenes, plan them again from the script.",
  },
  locateShot: { "zh-CN": "查看镜头 {number}", "en-US": "View shot {number}" },
  checkAgain: { "zh-CN": "重新检查", "en-US": "Check again" },

  // New texts for shots
  candidateOutdated: {
    "zh-CN": "本集要求已修改，请重新生成候选。",
    "en-US": "The draft has changed since; ask for new suggestions.",
  },
  candidateEditable: {
    "zh-CN": "候选可编辑，采用后才会修改正式分镜。",
    "en-US": "You can edit the suggestion. Your shots only change once you use it.",
  },
  candidate: { "zh-CN": "候选镜头", "en-US": "Suggested shot" },
  candidatePrompt: { "zh-CN": "候选镜头 {number}", "en-US": "Suggestion for shot {number}" },
  candidateSubtitle: { "zh-CN": "候选镜头 {number} 字幕", "en-US": "Suggested subtitle for shot {number}" },
  useCandidate: { "zh-CN": "采用修订", "en-US": "Use it" },
  discardCandidate: { "zh-CN": "放弃候选", "en-US": "Discard" },
  polishHint: {
    "zh-CN": "AI 会为本集每个镜头提出新的画面文字，预览后再采用。",
    "en-US": "AI suggests a new text for each shot. You preview them before any is used.",
  },
  polishReady: { "zh-CN": "精修候选已就绪，预览后可采用。", "en-US": "The suggestions are ready to preview." },
  revisionReady: { "zh-CN": "修订候选已就绪，预览后可采用。", "en-US": "The revision is ready to preview." },
  makeCandidates: { "zh-CN": "生成精修候选", "en-US": "Suggest new texts" },
  makeCandidatesAgain: { "zh-CN": "重新生成候选", "en-US": "Suggest again" },
  instruction: { "zh-CN": "修订要求（选填）", "en-US": "What should change? (optional)" },
  instructionHint: { "zh-CN": "例如：运镜更缓慢", "en-US": "For example: a slower camera" },
  revise: { "zh-CN": "AI 修订本镜", "en-US": "Revise with AI" },
});

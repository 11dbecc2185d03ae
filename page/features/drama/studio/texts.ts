/*
 * Holds the words of the studio's frame in Chinese and English, which `t` looks up by key.
 */
import { defineTexts } from "../../../texts/texts.ts";

/**
 * A placeholder such as `{count}` must have the same name in both languages. "Shots: {count}"
 * needs no plural form: it reads well with 1 and with 3.
 */
export const t = defineTexts({
  mode: { "zh-CN": "制作方式", "en-US": "Mode" },
  quick: { "zh-CN": "快速制作", "en-US": "Quick" },
  professional: { "zh-CN": "专业制作", "en-US": "Professional" },
  quickLine: { "zh-CN": "一句话，自动成片", "en-US": "One sentence becomes a film" },
  professionalLine: { "zh-CN": "画布编排，多集创作", "en-US": "Plan shots and episodes on a canvas" },
  tasks: { "zh-CN": "任务中心", "en-US": "Tasks" },
  dramaTasks: { "zh-CN": "短剧任务", "en-US": "Tasks of your dramas" },
  tasksRunning: {
    "zh-CN": "任务中心，{count} 项任务正在进行",
    "en-US": "Tasks, {count} in progress",
  },
  shotsRunning: { "zh-CN": "{count} 个镜头正在生成", "en-US": "Shots: {count}" },
  authorsRunning: { "zh-CN": "{count} 项 AI 编辑进行中", "en-US": "AI edits: {count}" },
  showProgress: { "zh-CN": "查看进度 →", "en-US": "Progress →" },
  dismiss: { "zh-CN": "关闭提示", "en-US": "Dismiss" },
  tutorial: { "zh-CN": "新手引导", "en-US": "Tutorial" },
});

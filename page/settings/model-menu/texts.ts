/*
 * Words the composer's model button, its menu and both panes in Chinese and English.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * `model` and `reasoning` are also the names of the panes: a row looks up its title by the pane it
 * opens, so these keys must match.
 */
export const t = defineTexts({
  trigger: { "zh-CN": "选择模型与推理强度", "en-US": "Choose the model and reasoning effort" },
  menu: { "zh-CN": "模型与推理强度", "en-US": "Model and reasoning effort" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  "model.choose": { "zh-CN": "选择模型", "en-US": "Choose a model" },
  "model.list": { "zh-CN": "可用模型", "en-US": "Available models" },
  "model.none": { "zh-CN": "暂无可用模型", "en-US": "No model available" },
  reasoning: { "zh-CN": "推理强度", "en-US": "Reasoning effort" },
  "reasoning.choose": { "zh-CN": "选择推理强度", "en-US": "Choose the reasoning effort" },
  reset: { "zh-CN": "重置为默认设置", "en-US": "Reset to the default" },
  catalog: { "zh-CN": "Velmora 模型目录", "en-US": "Velmora model catalog" },
});

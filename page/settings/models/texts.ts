/*
 * Words the model families and reasoning efforts in both languages.
 */
import { defineTexts } from "../../texts/texts.ts";

/**
 * Keys are put together from a family or effort name, so a new family needs its entry here.
 */
export const t = defineTexts({
  "family.gpt": { "zh-CN": "GPT", "en-US": "GPT" },
  "family.claude": { "zh-CN": "Claude", "en-US": "Claude" },
  "family.gemini": { "zh-CN": "Gemini", "en-US": "Gemini" },
  "family.other": { "zh-CN": "其他", "en-US": "Other" },
  "effort.standard": { "zh-CN": "标准", "en-US": "Standard" },
  "effort.low": { "zh-CN": "低", "en-US": "Low" },
  "effort.medium": { "zh-CN": "中", "en-US": "Medium" },
  "effort.high": { "zh-CN": "高", "en-US": "High" },
});

// The gateway publishes no price for the model of these pictures, so the cards name the bill.
export const cardTexts = {
  "generate.title": { "zh-CN": "确认生图提示词", "en-US": "Confirm the image prompt" },
  "generate.detail": {
    "zh-CN":
      "将用下面的提示词生成图片。可在此微调后点击“生成”。模型 {model}，尺寸 {size}，按张计费，费用以当前模型服务的账单为准。",
    "en-US":
      "An image will be generated from this prompt. Adjust it if you like, then press “Generate”. Model {model}, size {size}. Each picture is billed by the model service in use.",
  },
  "generate.cost": { "zh-CN": "生图（消耗 API）", "en-US": "Generate an image (paid)" },
  "edit.title": { "zh-CN": "确认改图提示词", "en-US": "Confirm the edit prompt" },
  "edit.detail": {
    "zh-CN":
      "将基于参考图和下面的提示词生成改图结果。可在此微调后点击“生成”。模型 {model}，尺寸 {size}，参考图 {picture}，按张计费，费用以当前模型服务的账单为准。",
    "en-US":
      "{picture} will be edited as this prompt says. Adjust it if you like, then press “Generate”. Model {model}, size {size}. Each picture is billed by the model service in use.",
  },
  "edit.cost": { "zh-CN": "改图（消耗 API）", "en-US": "Edit an image (paid)" },
  "batch.title": { "zh-CN": "确认 {count} 张生图提示词", "en-US": "Confirm {count} image prompts" },
  "batch.detail": {
    "zh-CN":
      "将按顺序生成 {count} 张图片。可在此微调整批提示词后点击“生成”。模型 {model}，尺寸 {size}，按张计费，费用以当前模型服务的账单为准。",
    "en-US":
      "{count} images will be generated in turn. Adjust the prompts if you like, then press “Generate”. Model {model}, size {size}. Each picture is billed by the model service in use.",
  },
  "batch.cost": { "zh-CN": "批量生图（消耗 API）", "en-US": "Generate images (paid)" },
  prompt: { "zh-CN": "提示词", "en-US": "Prompt" },
  prompts: { "zh-CN": "批量提示词（用 --- 分隔）", "en-US": "Prompts, separated by ---" },
  waiting: { "zh-CN": "等待确认生图提示词。", "en-US": "The image prompt awaits your confirmation." },
  "batch.waiting": { "zh-CN": "等待确认批量生图提示词。", "en-US": "The image prompts await your confirmation." },
};

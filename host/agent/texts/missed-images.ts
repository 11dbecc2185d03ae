/*
 * Builds a warning callout in the given language, which tells the user that the current model
 * takes no images, that the picture was therefore not sent, and where to choose another model.
 */
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { textReader } from "../../../shared/text/texts.ts";

const texts = {
  title: { "zh-CN": "模型没有看到图片", "en-US": "The model hasn't seen the picture" },
  detail: {
    "zh-CN": "当前模型不支持图片，所以图片没有发给它。需要看图时，请在输入框的模型菜单里换一个支持图片的模型。",
    "en-US": "It takes no images, so the picture was left out. Choose a model that does in the model menu.",
  },
};

export function missedImagesNotice(language: Language): MessageBlock {
  const t = textReader(texts, () => language);
  return { kind: "callout", tone: "warning", title: t("title"), detail: t("detail") };
}

// What the user is told of a model that could not do all that the turn asked of it.
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { textReader } from "../../../shared/text/texts.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";

/**
 * `{model}` is filled in with the provider's label when the notice is built, so the finished text
 * differs from model to model.
 */
const texts = {
  imagesTitle: { "zh-CN": "模型没有看到图片", "en-US": "The model hasn't seen the picture" },
  images: {
    "zh-CN": "当前模型不支持图片，所以图片没有发给它。需要看图时，请换一个支持图片的模型。",
    "en-US": "It takes no images, so the picture was left out. For pictures, choose a model that does.",
  },
  toolsTitle: { "zh-CN": "这个模型只能对话", "en-US": "This model can only talk" },
  tools: {
    "zh-CN":
      "{model} 不接受工具调用，所以不能读写文件，也不能运行命令。需要这些时，请在模型服务器上启用工具调用，或在设置中换一个模型。",
    "en-US":
      "{model} takes no tool calls, so it can't work with files or run commands. For that, turn on tool calling in the model server, or choose another model in the settings.",
  },
};

/**
 * Returns no blocks when nothing was missed. The image notice comes first and is repeated on each
 * turn that missed images; the tools notice is held back once the thread has it.
 */
export function modelNotices(
  { missedImages, missedTools, providerLabel }: ProviderCompletion,
  earlier: readonly SessionMessage[],
  language: Language,
): MessageBlock[] {
  const t = textReader(texts, () => language);
  const notice = (title: string, detail: string) => ({ kind: "callout", tone: "warning", title, detail }) as const;
  // Built before it is known to be needed, because its finished detail is what earlier messages
  // are compared with. After a switch to a model with another label, or to another language, the
  // text differs and the user is told again.
  const noTools = notice(t("toolsTitle"), t("tools", { model: providerLabel }));
  // It holds for the whole thread, so once is enough.
  const wasTold = earlier.some(({ blocks }) =>
    blocks?.some((block) => block.kind === "callout" && block.detail === noTools.detail),
  );
  return [
    ...(missedImages ? [notice(t("imagesTitle"), t("images"))] : []),
    ...(missedTools && !wasTold ? [noTools] : []),
  ];
}

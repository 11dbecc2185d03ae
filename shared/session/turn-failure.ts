// Why a turn has no answer, or only a part of one. Whoever finds the failure gives it its code, and every code has its
// words here: the page shows them in the reader's language, and the host writes them where it needs a text.
import type { Language } from "../preferences/desktop-preferences.ts";
import { isText } from "../rules.ts";

/** What happened, and what the user can do about it: two halves of one sentence. `{name}` is what the failure names. */
type Words = Record<Language, readonly [happened: string, advice: string]>;

/**
 * Each code maps to both languages, and satisfies checks that while keeping the exact keys for
 * FailureCode. The first half has no closing punctuation, because failureSentence puts a comma or
 * a full stop after it; the English advice starts with a capital for the same reason. {name} may
 * stand only in the first half and only once: whatHappened fills its first occurrence there, and
 * the advice is used as written, so a placeholder in it would reach the reader raw. A code whose
 * words have {name}, such as little_context or skill_changed, needs a name in its failure.
 */
const words = {
  no_model: {
    "zh-CN": ["大模型接口尚未配置", "请配置后重试"],
    "en-US": ["No model is set up yet", "Set one up, then try again."],
  },
  signed_out: {
    "zh-CN": ["你已退出账户，这个任务用的模型属于它", "请重新登录后继续。"],
    "en-US": ["You signed out of the account whose model the task uses", "Sign in again, then go on."],
  },
  timed_out: {
    "zh-CN": ["大模型接口连接超时", "请重试"],
    "en-US": ["The connection to the model timed out", "Please try again."],
  },
  unreachable: {
    "zh-CN": ["大模型接口连接超时", "请重试"],
    "en-US": ["The model service can't be reached", "Check the connection, then try again."],
  },
  interrupted: {
    "zh-CN": ["模型服务中断了", "请重试"],
    "en-US": ["The model service was interrupted", "Please try again."],
  },
  untrusted: {
    "zh-CN": ["无法与模型的接口地址建立可信的连接", "请检查地址（http 还是 https）和服务器的证书。"],
    "en-US": [
      "There is no trusted connection to the model's address",
      "Check the address (http or https) and the server's certificate.",
    ],
  },
  web_page: {
    "zh-CN": ["模型的接口地址返回的是一个网页", "请在设置中检查接口地址后重试。"],
    "en-US": ["The model's address answers with a web page", "Check the address in the settings, then try again."],
  },
  no_model_server: {
    "zh-CN": ["模型的接口地址没有像模型服务那样回答", "请在设置中检查接口地址和协议后重试。"],
    "en-US": [
      "What answers at the model's address is no model server",
      "Check address and protocol in the settings, then try again.",
    ],
  },
  key_refused: {
    "zh-CN": ["模型服务不接受当前的 API Key", "请在设置中更换 Key 后重试。"],
    "en-US": ["The model service doesn't accept the API key", "Replace the key in the settings, then try again."],
  },
  unpaid: {
    "zh-CN": ["模型服务的额度已用完", "请充值后重试。"],
    "en-US": ["The credit with the model service is used up", "Top it up, then try again."],
  },
  limited: {
    "zh-CN": ["模型服务暂时限制了请求", "请稍等片刻再试，或换一个模型。"],
    "en-US": ["The model service is limiting requests", "Wait a moment and try again, or choose another model."],
  },
  no_images: {
    "zh-CN": ["当前模型不支持图片。这个会话里已经有图片", "请在输入框的模型菜单里切换到支持图片的模型后重试。"],
    "en-US": [
      "This model takes no images, and this chat already has one",
      "Choose a model that does in the model menu, then try again.",
    ],
  },
  too_long: {
    "zh-CN": ["这个会话太长，当前模型读不下了", "请新建会话，或换一个上下文更长的模型。"],
    "en-US": [
      "This chat is longer than the model can read",
      "Start a new one, or choose a model with a longer context.",
    ],
  },
  little_context: {
    "zh-CN": ["模型加载时的上下文太短，至少需要 {name} 个 token", "请用更长的上下文重新加载模型，或换一个模型。"],
    "en-US": [
      "The model was loaded with too little context: at least {name} tokens are needed",
      "Load it with more, or choose another model.",
    ],
  },
  refused: {
    "zh-CN": ["模型服务拒绝了请求", "请按它给出的原因处理后重试，或换一个模型。"],
    "en-US": ["The model service refused the request", "Deal with the reason that it gives, or choose another model."],
  },
  broken: {
    "zh-CN": ["模型服务出错了", "请稍后再试，或换一个模型。"],
    "en-US": ["The model service had an error", "Try again later, or choose another model."],
  },
  unanswered: {
    "zh-CN": ["模型服务未能给出回答", "请稍后再试，或换一个模型。"],
    "en-US": ["The model service gave no answer", "Try again later, or choose another model."],
  },
  declined: {
    "zh-CN": ["模型拒绝回答这个问题", "可以换个说法重试，或换一个模型。"],
    "en-US": ["The model declined to answer", "Ask in other words, or choose another model."],
  },
  no_vision_model: {
    "zh-CN": ["没有可以看图片的模型", "请在设置中配置视觉模型后重试。"],
    "en-US": ["There is no model that can look at images", "Set up a vision model in the settings, then try again."],
  },
  vision_failed: {
    "zh-CN": ["视觉模型请求失败", "请检查视觉 Provider 配置后重试。"],
    "en-US": ["The request to the vision model failed", "Check the vision model in the settings, then try again."],
  },
  silent: {
    "zh-CN": ["模型没有写出任何回答就结束了", "可以重试，或换一个模型。"],
    "en-US": ["The model ended without writing an answer", "Try again, or choose another model."],
  },
  only_thought: {
    "zh-CN": ["模型还没开始回答就达到了输出上限", "可以降低推理强度，或把任务拆小后重试。"],
    "en-US": [
      "The model reached its output limit before it began to answer",
      "Lower the reasoning effort, or ask for less at once.",
    ],
  },
  output_limit: {
    "zh-CN": ["回答达到了模型的输出上限", "发送“继续”可以接着写。"],
    "en-US": ["The model reached its output limit", "Send “continue” for the rest."],
  },
  endless: {
    "zh-CN": ["回答长得没有尽头，所以停止了接收", "模型可能在重复自己：可以换个说法重试，或发送“继续”接着写。"],
    "en-US": [
      "The answer grew without end, so it was stopped here",
      "The model may be repeating itself: ask in other words, or send “continue” for the rest.",
    ],
  },
  content_filter: {
    "zh-CN": ["模型服务的内容过滤中止了回答", "可以换个说法重试，或换一个模型。"],
    "en-US": ["The model service's content filter ended the answer", "Ask in other words, or choose another model."],
  },
  calls_too_long: {
    "zh-CN": ["模型的操作请求接连达到输出上限，因此没有执行", "可以让它分几次完成，或换一个模型。"],
    "en-US": [
      "What the model wanted to do was cut off by its output limit twice, so it was not run",
      "Ask for the work in smaller parts, or try another model.",
    ],
  },
  calls_unreadable: {
    "zh-CN": ["模型的操作请求始终不是有效的 JSON，因此没有执行", "可以重试，或换一个模型。"],
    "en-US": [
      "The model kept sending tool calls that aren't valid JSON, so they were not run",
      "Try again, or try another model.",
    ],
  },
  calls_as_text: {
    "zh-CN": [
      "模型把工具调用写成了文字，它的服务器没有转换，因此没有执行",
      "请在模型服务器上启用工具调用，或换一个模型。",
    ],
    "en-US": [
      "The model wrote its tool call as text, and its server didn't translate it, so nothing was run",
      "Turn on tool calling in the model server, or try another model.",
    ],
  },
  calls_rejected: {
    "zh-CN": ["模型想做的操作两次都不能执行，所以先停在这里", "可以换个说法重试，或换一个模型。"],
    "en-US": [
      "What the model wanted to do could not be run, also at its second try",
      "Ask in other words, or try another model.",
    ],
  },
  command_denied: {
    "zh-CN": ["你的规则“{name}”不允许运行这个命令", "可以在安全中心修改规则，或让模型换一种做法。"],
    "en-US": [
      "Your rule “{name}” doesn't allow this command",
      "Change the rule in the Security Center, or ask for another way.",
    ],
  },
  calls_failed: {
    "zh-CN": ["模型的工具调用一直没有成功，所以先停在这里", "可以换一个模型，或换个说法重试。"],
    "en-US": [
      "None of the model's last tool calls worked, so it was stopped here",
      "Try another model, or ask in other words.",
    ],
  },
  no_progress: {
    "zh-CN": ["模型一直在重复操作，没有给出回答，所以先停在这里", "发送“继续”可以接着做剩下的部分。"],
    "en-US": [
      "The model kept repeating itself instead of answering, so it was stopped here",
      "Send “continue” for the rest.",
    ],
  },
  no_outline: {
    "zh-CN": ["模型没有先给出大纲就想制作演示文稿，因此没有执行", "请再发送一次制作要求。"],
    "en-US": [
      "The model wanted to make the deck before you had seen its outline, so nothing was run",
      "Send your request again.",
    ],
  },
  no_picture: {
    "zh-CN": ["目前生图服务繁忙", "请稍后再试。"],
    "en-US": ["The image service is busy", "Try again later."],
  },
  not_prepared: {
    "zh-CN": ["操作准备失败", "请核对操作目标后重新发起。"],
    "en-US": ["The action could not be prepared", "Check what it is meant for, then ask again."],
  },
  skill_changed: {
    "zh-CN": [
      "专家未能开始：它需要的技能 {name} 在安装后被改动过",
      "请还原改动，或移走这个技能的文件夹，然后重新发送。",
    ],
    "en-US": [
      "The expert could not start: its skill {name} was changed after it was installed",
      "Undo the change or move the skill's folder away, then send the prompt again.",
    ],
  },
  skill_without_runtime: {
    "zh-CN": ["专家未能开始：它需要的技能 {name} 缺少运行环境", "请安装该技能声明的运行环境和模块，然后重新发送。"],
    "en-US": [
      "The expert could not start: its skill {name} lacks its runtime",
      "Install the runtime and modules that the skill declares, then send the prompt again.",
    ],
  },
  skill_in_conflict: {
    "zh-CN": ["专家未能开始：已有另一个技能与它需要的 {name} 同名", "请改名或移走那个技能，然后重新发送。"],
    "en-US": [
      "The expert could not start: another skill has the name of its skill {name}",
      "Rename or remove that one, then send the prompt again.",
    ],
  },
  skills_not_ready: {
    "zh-CN": ["专家未能开始：它需要的技能无法准备", "请稍后重新发送，或不使用专家。"],
    "en-US": [
      "The expert could not start: its skills could not be prepared",
      "Send the prompt again later, or without the expert.",
    ],
  },
  unexpected: {
    "zh-CN": ["任务意外中断了", "请重试。"],
    "en-US": ["The task ended with an unexpected error", "Please try again."],
  },
  not_saved: {
    "zh-CN": ["磁盘已满或无法写入，任务无法保存", "请腾出空间后重试。"],
    "en-US": [
      "The disk is full or can't be written, so the task could not be saved",
      "Make some room, then try again.",
    ],
  },
} satisfies Record<string, Words>;

/**
 * Follows from the table, so a new entry there is a new code at once. Removing or renaming a key
 * makes the compiler point at typed uses, but a failure that was stored as data with the old code
 * is found only at run time, when isFailureCode says no.
 */
export type FailureCode = keyof typeof words;

/**
 * The code picks the words and the name fills their placeholder. The functions below don't read
 * the reason, so whoever wants to show it has to add it to the sentence.
 */
export interface TurnFailure {
  /**
   * Must be a key of the table: whatHappened and failureSentence look it up without a check and
   * would throw on an unknown one. Pass a value from outside the type system through isFailureCode
   * first.
   */
  code: FailureCode;
  /** What the server, the tool or the system itself said, in its own words. */
  reason?: string;
  /**
   * What takes the place of {name}: the number of tokens for little_context, the rule for
   * command_denied, the skill for the skill_ codes that name one. Codes without the placeholder
   * ignore it. If it is left out where the words need it, an empty text goes in, and the sentence
   * shows a gap.
   */
  name?: string;
}

/**
 * Object.hasOwn looks at the table's own keys only. The in operator would also find inherited
 * ones, so "toString" or "constructor" would pass as codes and the lookup of their words would
 * then fail. The text check comes first because hasOwn turns its argument into a key: an array
 * such as ["broken"] would otherwise be taken for the code "broken".
 */
export const isFailureCode = (value: unknown): value is FailureCode => isText(value) && Object.hasOwn(words, value);

/**
 * The first half alone, without advice or closing punctuation, for places that add their own. The
 * name is given through a function because replace reads patterns such as $& in a replacement
 * string: a rule called "$&" would put "{name}" back into the text. What a function returns goes
 * in as it is. With little_context and the name "8000", the English text ends in "at least 8000
 * tokens are needed".
 */
export const whatHappened = ({ code, name = "" }: TurnFailure, language: Language): string =>
  words[code][language][0].replace("{name}", () => name);

/**
 * Both halves as one text, with the name filled in by whatHappened. For the code limited in
 * English it gives "The model service is limiting requests. Wait a moment and try again, or choose
 * another model."
 */
export function failureSentence(failure: TurnFailure, language: Language): string {
  // Skips the first half on purpose: the raw entry may still contain {name}, so that half has to
  // come from whatHappened.
  const [, advice] = words[failure.code][language];
  // The Chinese halves are joined by a full-width comma into one sentence, so no_model becomes
  // "大模型接口尚未配置，请配置后重试". Any other language gets a full stop and a space, which makes two
  // sentences. A further language with its own punctuation would need its own case here, besides
  // its words in the table.
  return `${whatHappened(failure, language)}${language === "zh-CN" ? "，" : ". "}${advice}`;
}

// What a thread says of an action that was cut off by the end of the last run.
import type { Language } from "../preferences/desktop-preferences.ts";
import { textReader } from "../text/texts.ts";
import { wecomLabelInEnglish } from "../wecom/operation-labels.ts";
import type { ApprovalKind } from "./approval-request.ts";

/**
 * The input of interruptionWords: the action picks the advice, the object is named in the sentence
 * about what was cut off, and the two flags choose the closing sentence.
 */
export interface Interruption {
  /** The kind of its approval, or "video_render". */
  action: string;
  /** What it acted on; may be empty. */
  object: string;
  /**
   * Chooses between "resume" and "wayOn" as the last sentence; it has no effect once hasGoneOn is
   * set.
   */
  isResumable: boolean;
  /** The turn was resumed, so nothing is left to advise. */
  hasGoneOn?: true;
  /** Of a write to the knowledge base, in articles. */
  written: number;
  /**
   * Both counts are handed to the text of every action, but only the one for kb_write has places
   * for them.
   */
  total: number;
}

/**
 * Being a record over Language, it makes a text that lacks one of the languages a type error.
 */
type Words = Readonly<Record<Language, string>>;
/** What the action is called, what may be there, and the way on where no turn can be resumed. */
type Advice = Readonly<Record<"name" | "there" | "wayOn", Words>> & {
  /** What a resume does, where the agent doesn't go on from what is there. */
  readonly resume?: Words;
};

/**
 * The texts that hold for every action. An advice is spread over them, so its own "resume"
 * replaces the general one here, and an advice without one falls back on it.
 */
const texts = {
  title: { "zh-CN": "操作中断", "en-US": "Interrupted" },
  cutOff: {
    "zh-CN": "Corvanta 在这个操作完成之前退出了：{name}",
    "en-US": "Corvanta ended before this was done: {name}",
  },
  resume: {
    "zh-CN": "点击“继续执行”，助手会先检查已有的结果，再接着做。",
    "en-US": "Resume the task: the agent first looks at what is there, then goes on.",
  },
} satisfies Record<string, Words>;

/**
 * Shared by website_cloner_evidence and node_project, so an interruption at either step tells the
 * user the same: a resume starts from the capture, not from the step that was cut off.
 */
const clonesAgain: Words = {
  "zh-CN": "点击“继续执行”，会从采集网站重新开始，采集和生成都会再次请你批准。",
  "en-US": "Resume the task: it begins again with the capture, and asks for both approvals once more.",
};

/**
 * Stands as it is for game_live_demo; node_project takes its name and other texts but replaces
 * "resume", since there the capture is repeated too.
 */
const project: Advice = {
  name: { "zh-CN": "生成项目", "en-US": "Generate a project" },
  there: { "zh-CN": "项目文件可能只生成了一部分。", "en-US": "The project's files may be there only in part." },
  wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask for the project once more." },
  resume: {
    "zh-CN": "点击“继续执行”，项目会在新的文件夹里重新生成，已有的文件会保留。",
    "en-US": "Resume the task: the project is then made anew in another folder, and what is there stays.",
  },
};

/** The kinds that are missing wait again, or the start ends their work by itself. */
const advice: Partial<Record<ApprovalKind | "video_render", Advice>> = {
  video_render: {
    name: { "zh-CN": "渲染视频", "en-US": "Render video" },
    there: { "zh-CN": "没有生成视频。", "en-US": "There is no video yet." },
    wayOn: {
      "zh-CN": "请在这个对话里输入 /clip-corvanta，打开后重新生成。",
      "en-US": "Type /clip-corvanta in this chat to open it, and generate it again.",
    },
  },
  command: {
    name: { "zh-CN": "运行命令", "en-US": "Run command" },
    there: {
      "zh-CN": "命令可能没有运行，也可能只运行了一部分。",
      "en-US": "The command may not have run, or only in part.",
    },
    wayOn: { "zh-CN": "请检查文件夹，再决定是否重新运行。", "en-US": "Check the folder before you run it again." },
  },
  file_access: {
    name: { "zh-CN": "文件操作", "en-US": "File operation" },
    there: {
      "zh-CN": "文件可能没有改动，也可能只改了一部分。",
      "en-US": "The files may be unchanged, or changed only in part.",
    },
    wayOn: { "zh-CN": "请查看这些文件，再重新提交。", "en-US": "Look at the files, then ask again." },
  },
  commit: {
    name: { "zh-CN": "创建提交", "en-US": "Create commit" },
    there: { "zh-CN": "提交可能已经完成。", "en-US": "The commit may be there already." },
    wayOn: {
      "zh-CN": "请先查看最近的提交记录，没有时再提交一次。",
      "en-US": "Look at the latest commits, and commit again if it is missing.",
    },
  },
  kb_write: {
    name: { "zh-CN": "写入知识库", "en-US": "Add to the knowledge base" },
    there: {
      "zh-CN": "共 {total} 篇，知识库里已写入 {written} 篇。",
      "en-US": "{written} of its {total} articles are written.",
    },
    wayOn: {
      "zh-CN": "缺少的可以在知识库面板里再入库一次。",
      "en-US": "Those that are missing can be added once more in the knowledge panel.",
    },
  },
  image_gen: {
    name: { "zh-CN": "生成图片", "en-US": "Generate pictures" },
    there: {
      "zh-CN": "图片可能已经生成并扣费，但没有保存下来。",
      "en-US": "The pictures may have been made and paid for, but they aren't here.",
    },
    wayOn: {
      "zh-CN": "请先查看账单，再决定是否重新生成。",
      "en-US": "Look at your balance before you ask for them again.",
    },
  },
  wecom_read_grant: {
    name: { "zh-CN": "查看企业微信数据", "en-US": "View WeCom data" },
    there: { "zh-CN": "没有改动任何内容。", "en-US": "Nothing was changed." },
    wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask once more." },
  },
  wecom_operation: {
    name: { "zh-CN": "企业微信操作", "en-US": "WeCom" },
    there: { "zh-CN": "企业微信可能已经执行了它。", "en-US": "WeCom may have carried it out." },
    wayOn: { "zh-CN": "请先到企业微信核对，不要重复提交。", "en-US": "Check in WeCom before you ask again." },
  },
  feishu_doc_create: {
    name: { "zh-CN": "新建飞书文档", "en-US": "Create a Feishu document" },
    there: { "zh-CN": "飞书文档可能已经创建。", "en-US": "The Feishu document may exist already." },
    wayOn: { "zh-CN": "请先到飞书核对，不要重复创建。", "en-US": "Check in Feishu before you create it again." },
  },
  website_cloner_evidence: {
    name: { "zh-CN": "采集网站", "en-US": "Capture a site" },
    there: {
      "zh-CN": "网站没有采集完，还没有写入项目。",
      "en-US": "The site wasn't captured whole, and no project was written.",
    },
    wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask for the site once more." },
    resume: clonesAgain,
  },
  node_project: { ...project, resume: clonesAgain },
  game_live_demo: project,
};

/** False for a kind that the thread needn't name. */
export const isToldWhenInterrupted = (action: string): boolean => Object.hasOwn(advice, action);

/** The text is Markdown. */
export function interruptionWords(interruption: Interruption, language: Language): { title: string; text: string } {
  // The action is a plain string, so it may be one that has no advice; the lookup below then gives
  // undefined.
  const { action, object, isResumable, hasGoneOn, written, total } = interruption;
  const known = advice[action as keyof typeof advice];
  // The order of the spreads matters: the advice comes last so that its own "resume" wins.
  // Spreading undefined adds nothing, which leaves a reader that still knows the title.
  const t = textReader({ ...texts, ...known! }, () => language);
  // Must come before the texts "name", "there" and "wayOn" are read, because only an advice brings
  // them.
  if (!known) return { title: t("title"), text: "" };
  // An object that has no English label is shown as it was recorded, and so is every object in
  // Chinese.
  const shown = language === "en-US" ? (wecomLabelInEnglish(object) ?? object) : object;
  // An empty object is filtered out, so the name stands alone without a trailing space. A command
  // "npm test" gives "Run command" followed by the command as code.
  const name = [t("name"), shown && asCode(shown)].filter(Boolean).join(" ");
  // With 2 of 5 articles written, the English text for kb_write says "2 of its 5 articles are
  // written." and then the advice. After a resume the second entry is empty; the trim below
  // removes the space that the join leaves behind it. Chinese sentences are joined without a
  // space.
  const advised = [t("there", { written, total }), hasGoneOn ? "" : t(isResumable ? "resume" : "wayOn")];
  return {
    title: t("title"),
    text: `${t("cutOff", { name })}\n\n${advised.join(language === "zh-CN" ? "" : " ").trim()}`,
  };
}

/** On one line, whatever it holds. */
function asCode(text: string): string {
  // A line break could otherwise end the paragraph, and with it the code span, in the middle of
  // the object.
  const line = text.replace(/\s+/g, " ").trim();
  // Markdown ends a code span at a run of backticks as long as the one that opened it, so the
  // fence is one longer than the longest run inside. A text without backticks gets 1 + 0 = 1; one
  // that holds a run of two gets a fence of three.
  const fence = "`".repeat(1 + Math.max(0, ...(line.match(/`+/g) ?? []).map(({ length }) => length)));
  // The spaces keep a backtick at either end of the text from merging with the fence; Markdown
  // drops one space on each side when it shows the span.
  return fence.length > 1 ? `${fence} ${line} ${fence}` : `${fence}${line}${fence}`;
}

// Tells which details of a row only say again what its title says.
import { MAX_LABEL_LENGTH } from "../../../../shared/session/progress/task-timeline.ts";

const leadingVerb =
  /^(?:(?:正在|已|开始)?(?:读取|搜索|查看|执行|修改|写入|下载|整理|处理|生成|准备)|in progress|completed|running|ran|searching|searched|reading|read|fetching|fetched|fetch|executing|executed)[\s:：-]*/i;
// Looks behind itself, so that a long run of blanks is read only once.
const trailingCommandWord = /(?<![\s:：-])[\s:：-]*命令$/;
const leadingWebTool = /^(?:search[-\s]?web|fetch[-\s]?url)\b[\s:：-]*/i;

/** A shorter text may stand in another by chance. */
const leastShared = 10;

/** The form in which details are compared: letter case, blanks and quotation marks don't count. */
export function normalizedDetail(text: string): string {
  return text
    .replace(/["'`“”‘’]/g, "")
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase();
}

/** The same, without what a title adds to its target. */
export function comparableDetail(text: string): string {
  return normalizedDetail(text.replace(leadingVerb, "").replace(trailingCommandWord, "").replace(leadingWebTool, ""));
}

export function isRepeatedToolDetail(text: string, title: string): boolean {
  // A path may be this much longer than the name in the title; anything longer has more to say.
  if (text.length > title.length + MAX_LABEL_LENGTH) return false;
  const whole = normalizedDetail(text);
  const wholeTitle = normalizedDetail(title);
  if (whole !== "" && (whole === wholeTitle || holds(wholeTitle, whole))) return true;

  const core = comparableDetail(text);
  const titleCore = comparableDetail(title);
  if (core !== "" && (core === titleCore || holds(titleCore, core))) return true;
  // The output of a command may name the command among other things.
  return !text.trim().includes("\n") && holds(core, titleCore);
}

function holds(text: string, part: string): boolean {
  return part.length >= leastShared && text.includes(part);
}

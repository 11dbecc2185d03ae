import { isCommandOutputFile } from "../../../../shared/agent/command-output-file.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { catalogEnglish } from "../../../texts/catalog-english.ts";
import { translated } from "../../../texts/fixed-texts.ts";
import { isActiveEntry, isDoneEntry } from "../task-timeline.ts";
import {
  type EntryResult,
  knownActionKind,
  taskTimelineActionKindLabel,
  taskTimelineCompletedActionKindLabel,
  toolTimelineKind,
} from "./action-kinds.ts";
import { actionInEnglish, actionVerbs, labelPrefixes, withoutPromise } from "./texts.ts";

const fileKinds: readonly string[] = ["read", "write", "edit", "artifact", "attachment"];

/** What a row says: the action, and what it acts on. */
export function toolTimelineTitle(entry: TaskTimelineEntry, result: EntryResult, language: Language): string {
  const { toolRef } = entry;
  const kind = toolTimelineKind(entry, result);
  const target = shownTarget(entry, result, kind) + furtherFiles(entry, result, kind, language);
  const progress = isActiveEntry(entry) ? 0 : isDoneEntry(entry) ? 1 : 2;
  const label = shownLabel(withoutPromise(toolRef?.label?.trim() ?? ""), target, language);
  if (label)
    return (
      labelPrefixes[language][progress] + [label, withSkillName(target, toolRef?.label, language)].join(" ").trimEnd()
    );
  if (target) {
    const suffix = language === "zh-CN" && kind === "shell" ? " 命令" : "";
    return `${actionVerbs[language][knownActionKind(kind)][progress]} ${target}${suffix}`;
  }
  return (
    shownTitle(entry.title?.trim() ?? "", language) ||
    toolRef?.operation ||
    (kind === "task" && toolRef?.name) ||
    (!result && !toolRef?.actionKind && taskTimelineEntryLabel(entry)) ||
    toolTimelineKindTitle(entry, result, language)
  );
}

/** The kind of an entry's work as a title of its own. */
export function toolTimelineKindTitle(entry: TaskTimelineEntry, result: EntryResult, language: Language): string {
  const label = isDoneEntry(entry) ? taskTimelineCompletedActionKindLabel : taskTimelineActionKindLabel;
  return label(toolTimelineKind(entry, result), language);
}

/** The first line with which an entry speaks for itself; empty when it says nothing. */
export function taskTimelineEntryLabel({ title, toolRef, text, detail }: TaskTimelineEntry): string {
  const own = [title, toolRef?.label, text, detail].find(isNonBlank) ?? "";
  return own.trim().split("\n", 1)[0]!.trimEnd();
}

/** The host words many titles in Chinese, and ends that of a failed WeCom action with an English word. */
function shownTitle(title: string, language: Language): string {
  if (language !== "zh-CN") return actionInEnglish(title);
  const whole = translated(title);
  if (whole !== title || !title.endsWith(" failed")) return actionInChinese(whole);
  const action = actionInChinese(translated(title.slice(0, -" failed".length)));
  return /\p{Script=Han}$/u.test(action) ? `${action}失败` : title;
}

const actionInChinese = (text: string): string => text.replace(/^Write (\d+) files$/, "写入 $1 个文件");

/** A command's English label gives way to the verb of its kind, unless it says more, and says it in the page's language. */
function shownLabel(label: string, target: string, language: Language): string {
  if (target && /^(?:Run command|Write (?:HTML )?file|Write \d+ files|Edit file|Fetch URL contents)$/.test(label))
    return "";
  if (language !== "zh-CN") return actionInEnglish(label);
  const chinese = translated(label);
  return target && !/\p{Script=Han}/u.test(chinese) ? "" : chinese;
}

/** The host names a skill that ships in Chinese, and behind it the file that was read. */
function withSkillName(target: string, label: string | undefined, language: Language): string {
  if (language === "zh-CN" || label !== "读取技能") return target;
  const [name = "", ...file] = target.split(" · ");
  return [catalogEnglish.get(name) ?? name, ...file].join(" · ");
}

function shownTarget({ toolRef }: TaskTimelineEntry, result: EntryResult, kind: string): string {
  const plan = result?.metadata.actionPlan;
  const candidates = [
    toolRef?.target,
    kind === "shell" ? result?.command?.command : undefined,
    isRecord(plan) ? plan.destinationPath : undefined,
    result?.artifacts[0]?.path,
  ];
  const target =
    candidates
      .filter(isNonBlank)
      .find((text) => !isCommandOutputFile(text))
      ?.trim() ?? "";
  return (fileKinds.includes(kind) ? displayNameForPath(target) : target).replace(/\s+/g, " ");
}

/** A batch is one row, which mustn't pass for the write of its first file alone, also when its result isn't kept anymore. */
function furtherFiles({ toolRef }: TaskTimelineEntry, result: EntryResult, kind: string, language: Language): string {
  if (kind !== "write" && kind !== "edit") return "";
  const planned = Number(/^Write (\d+) files$/.exec(toolRef?.label ?? "")?.[1] ?? 0);
  const count = result?.artifacts.length || planned;
  if (count < 2) return "";
  return language === "zh-CN" ? ` 等 ${count} 个文件` : ` and ${count - 1} more`;
}

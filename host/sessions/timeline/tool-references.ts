// What a tool event of the timeline says about the action behind it.
import { actionKindByTool } from "../../../shared/agent/tool-action-kinds.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import {
  MAX_ID_LENGTH,
  MAX_LABEL_LENGTH,
  type TimelineToolReference,
} from "../../../shared/session/progress/task-timeline.ts";

/**
 * The pairs after the spread add to the shared table and would override a tool of the same name in
 * it.
 */
const kindByTool = new Map<string, string>([
  ...actionKindByTool,
  ["propose_memory", "write"],
  ["video_corvanta_render", "artifact"],
  ["content_review", "approval"],
]);

/**
 * These operations have a source and a destination. Besides naming the label, membership in this
 * map makes providerToolTimelineRef look at those two paths first.
 */
const labelByOperation = new Map([
  ["copy_file", "复制文件"],
  ["move_file", "移动文件"],
  ["rename_file", "重命名文件"],
  ["copy_directory", "复制目录"],
  ["move_directory", "移动目录"],
]);

const labelByTool = new Map([
  ["video_corvanta_render", "渲染视频"],
  ["propose_memory", "保存记忆"],
]);

// The first key with a text names what a call acts on.
const wecomTargetKeys =
  "subject title name new_name file_name folder_name query keyword filename path url docid schedule_id meetingid todo_id fileid";
/**
 * Keys are separated by spaces and tried from left to right, so their order is a preference. An
 * action kind that is not listed here uses otherTargetKeys.
 */
const targetKeysByActionKind = new Map([
  ["search", "pattern query"],
  ["shell", "command"],
  ["fetch", "url command"],
]);
const otherTargetKeys = "path destinationPath filename skill_name skill_id skill title name";

/** The reference of a model's tool call; `wecomOperationLabel` names the operations of the WeCom tools. */
export function providerToolTimelineRef(
  { id, name, input }: ToolCallUse,
  wecomOperationLabel: (operation: string) => string | undefined = () => undefined,
): TimelineToolReference {
  const operation = cut(input.operation, MAX_ID_LENGTH);
  const isWecom = name.startsWith("wecom_");
  const isFeishu = name.startsWith("feishu_");
  const source = isWecom ? "wecom" : isFeishu ? "feishu" : name === "video_corvanta_render" ? "video" : undefined;
  // A Feishu search is classed by its operation, since the tool's name alone does not tell it from
  // the tool's other operations.
  const actionKind = isFeishu && operation === "search" ? "search" : kindByTool.get(name);
  // A WeCom call with an operation is labelled by the callback alone; if that knows no name, the
  // label stays undefined and the two tables are not asked.
  const label =
    isWecom && operation
      ? wecomOperationLabel(operation)
      : (labelByOperation.get(operation ?? "") ?? labelByTool.get(name));

  let targetKeys = isWecom ? wecomTargetKeys : (targetKeysByActionKind.get(actionKind ?? "") ?? otherTargetKeys);
  // The destination is preferred, as that is where the file is found afterwards: moving "a" to "b"
  // shows "b". The usual keys remain as a fallback.
  if (labelByOperation.has(operation ?? "")) targetKeys = `destination_path source_path ${targetKeys}`;
  // A tool without a known action kind gets no target, because nothing tells which of its keys
  // would name one.
  const target = actionKind && firstText([input.parameters, input], targetKeys.split(" "));

  return { toolId: id, name, actionKind, source, operation, label, target: target || undefined };
}

/**
 * Describes a finished or running action by its result. The metadata is loosely typed, so its
 * members are checked before use, and an action plan that is not a record counts as empty.
 */
export function actionResultTimelineRef(result: ToolActionResult): TimelineToolReference {
  const { metadata } = result;
  const isWecom = result.adapterId.includes("wecom") || Boolean(metadata.wecomDownload);
  const plan = isRecord(metadata.actionPlan) ? metadata.actionPlan : {};
  const command = result.actionKind === "shell" ? result.command?.command : undefined;
  // Ordered from the most to the least specific: the named target, the planned destination, the
  // command of a shell action, the first artifact. Blank values are passed over, and an empty
  // artifact list simply adds undefined.
  const target = [metadata.target, plan.destinationPath, command, result.artifacts[0]?.path].find(isNonBlank);
  return {
    actionId: result.actionId,
    operationId: result.commandExecutionId ?? undefined,
    name: result.adapterId,
    actionKind: result.actionKind,
    groupId: result.groupId,
    source: cut(metadata.source, MAX_ID_LENGTH) ?? (isWecom ? "wecom" : undefined),
    sourceLabel: textOf(metadata.sourceLabel),
    operation: textOf(metadata.operation),
    // A command's row is named by the command, when it has ended as while it runs.
    label: command ? undefined : textOf(metadata.label),
    target: cut(target, MAX_LABEL_LENGTH),
  };
}

/**
 * All keys are tried on the first record before the second record is looked at, so a weaker key in
 * the parameters beats a stronger one in the outer input. Values that are not records are skipped.
 */
function firstText(records: readonly unknown[], keys: readonly string[]): string | undefined {
  const values = records.filter(isRecord).flatMap((record) => keys.map((key) => record[key]));
  return cut(values.find(isNonBlank)?.trim(), MAX_LABEL_LENGTH);
}

/**
 * Blank or non-text values become undefined, and longer texts lose their end. Spaces at the edges
 * stay, which is why firstText trims before it calls this.
 */
function cut(value: unknown, most: number): string | undefined {
  return isNonBlank(value) ? value.slice(0, most) : undefined;
}

function textOf(value: unknown): string | undefined {
  return isText(value) ? value : undefined;
}

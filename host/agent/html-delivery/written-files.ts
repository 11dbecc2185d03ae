import { isAbsolute } from "node:path";
import { isCommandOutputFile } from "../../../shared/agent/command-output-file.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { Session } from "../../../shared/session/session.ts";
import { diskProbes } from "../policy/prompt-paths.ts";

/** The files that a turn created or changed and that still exist; without a turn, those of the current record alone. */
export function writtenTurnFiles(
  { toolActionResults = [], executionHistory = [] }: Pick<Session, "toolActionResults" | "executionHistory">,
  turnMessageId: string | null,
  currentRecord?: ExecutionRecord | null,
): string[] {
  const ofTurn = [...toolActionResults, ...executionHistory].filter(
    (run) => turnMessageId && run.turnMessageId === turnMessageId,
  );
  const paths = [...ofTurn, ...(currentRecord ? [currentRecord] : [])]
    .filter(({ status }) => status === "succeeded" || status === "completed")
    .flatMap(({ artifacts }) => artifacts)
    .filter(
      ({ kind, path }) => (kind === "created" || kind === "updated") && isAbsolute(path) && !isCommandOutputFile(path),
    )
    .map(({ path }) => path);
  return [...new Set(paths)].filter(diskProbes.isFile);
}

/** The blocks of an answer, with a file block for each written path that it doesn't show yet. */
export function appendWrittenFileBlocks(
  blocks: readonly MessageBlock[] | null | undefined,
  content: string,
  paths: readonly string[],
): MessageBlock[] {
  const shown: readonly MessageBlock[] = blocks?.length ? blocks : [{ kind: "markdown", text: content }];
  const unshown = [...new Set(paths)].filter(
    (path) => !shown.some((block) => block.kind === "file" && block.path === path),
  );
  return [
    ...shown,
    ...unshown.map((path) => ({ kind: "file" as const, path, label: "本轮已写入", added: null, removed: null })),
  ];
}

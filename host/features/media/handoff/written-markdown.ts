// The plans that a turn has provably written.
import { extname, resolve } from "node:path";
import type { ExecutionArtifact } from "../../../../shared/agent/execution-record.ts";
import { MAX_DRAFT_PROMPT_LENGTH } from "../../../../shared/media/revision/context.ts";
import type { Session, SessionMessage } from "../../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { exactPathKey, isSamePath, realPathWithoutLinks } from "./real-files.ts";

/**
 * Bounds the raw bytes that are read. The limit on characters applies after decoding, and a
 * Chinese character takes three bytes in UTF-8.
 */
const MAX_MARKDOWN_BYTES = 400_000;

const isWrite = (kind: ExecutionArtifact["kind"]) => kind === "created" || kind === "updated";
const isMarkdown = (path: string) => extname(path).toLowerCase() === ".md";

/** A file counts if both a successful action of the turn and that action's completed command list it. */
export function writtenMarkdownFiles(session: Session, turnMessageId: string, message: SessionMessage): string[] {
  const files = new Map<string, string>();
  for (const action of session.toolActionResults ?? []) {
    // The turn, the status and the absence of an error have to agree, so a success that also
    // carries an error doesn't count.
    if (action.turnMessageId !== turnMessageId || action.status !== "succeeded" || action.error) continue;
    // An action that needed no approval has none recorded and passes. One that has a decision must
    // have been approved.
    if (action.approval && action.approval.decision !== "approved") continue;
    // If no record belongs to the action, its status is undefined and the action is dropped by the
    // next check.
    const record = session.executionHistory.find(({ executionId }) => executionId === action.commandExecutionId);
    if (record?.status !== "completed" || record.exitCode !== 0) continue;
    // A record that names no turn is accepted, because the action that led to it has already been
    // matched to this one.
    if (record.turnMessageId && record.turnMessageId !== turnMessageId) continue;

    for (const { kind, path, exists } of action.artifacts) {
      // Only an explicit false in exists rules a file out, a missing value doesn't. For a system
      // message, the message itself must show the same write as well.
      const isProven =
        isWrite(kind) &&
        exists !== false &&
        isMarkdown(path) &&
        record.artifacts.some((listed) => isWrite(listed.kind) && isSamePath(listed.path, path)) &&
        (message.role !== "system" || systemResultMatches(message, record.command, path));
      // A file written several times in the turn is listed once, at the place of its first write.
      // This keeps two edits of one plan from looking like two plans to choose from.
      if (isProven && !files.has(exactPathKey(path))) files.set(exactPathKey(path), resolve(path));
    }
  }
  return [...files.values()];
}

/**
 * The message has to show both halves: the same command, completed with exit code 0, and an
 * artifact block for this path.
 */
function systemResultMatches({ blocks = [] }: SessionMessage, command: string, path: string): boolean {
  return (
    blocks.some(
      (block) =>
        block.kind === "shell" && block.command === command && block.status === "completed" && block.exitCode === 0,
    ) &&
    blocks.some((block) => block.kind === "artifact" && isWrite(block.artifactKind) && isSamePath(block.path, path))
  );
}

/**
 * Resolves the path again at the time of reading, so a file replaced by a link since it was
 * written is refused. A refusal by the host, bad encoding and unusable text all throw, and the
 * caller turns them into one message.
 */
export async function readMarkdown(host: CorvantaBackendHost, path: string, workspacePath: string): Promise<string> {
  const file = await host.readProjectFile(workspacePath, realPathWithoutLinks(path), MAX_MARKDOWN_BYTES);
  if (file.refusal) throw new Error(`The plan can't be read: ${file.refusal}.`);
  // The fatal option makes invalid UTF-8 throw. Without it, damaged bytes would end up in the
  // prompt as replacement characters.
  const text = new TextDecoder("utf-8", { fatal: true }).decode(file.bytes);
  if (text.trim() === "" || text.length > MAX_DRAFT_PROMPT_LENGTH || text.includes("\0")) {
    throw new Error("The plan is not a usable text.");
  }
  return text;
}

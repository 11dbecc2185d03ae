// A thread holds only the start and the end of a long output; the whole of it is kept in a file.
import { randomUUID } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import { trimCommandOutput } from "../../agent/tools/trim-command-output.ts";
import { retainedOutputFolder } from "../../core/session-log/session-log-names.ts";

export interface RetainedCommandOutputResult {
  stdout: string;
  stderr: string;
  artifacts: ExecutionArtifact[];
}

/** A longer output goes to a file: the model is shown no more than this. */
const fileThresholds = { stdout: 24_000, stderr: 4_000 };

export async function retainCommandOutput(
  root: string,
  sessionId: string,
  stdout: string,
  stderr: string,
  stdoutLimit = 64_000,
): Promise<RetainedCommandOutputResult> {
  const stem = join(retainedOutputFolder(root, sessionId), randomUUID());
  const [out, err] = await Promise.all([
    retain(stem, "stdout", stdout, stdoutLimit),
    retain(stem, "stderr", stderr, fileThresholds.stderr),
  ]);
  return { stdout: out.text, stderr: err.text, artifacts: [out, err].flatMap(({ artifact }) => artifact ?? []) };
}

async function retain(
  stem: string,
  stream: keyof typeof fileThresholds,
  text: string,
  previewLimit: number,
): Promise<{ text: string; artifact?: ExecutionArtifact }> {
  const preview = trimCommandOutput(text, previewLimit);
  if (text.length <= fileThresholds[stream]) return { text: preview };
  const path = `${stem}-${stream}.txt`;
  const lines = countLines(text);
  try {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text, { flag: "wx", mode: 0o600 });
  } catch {
    // The command has run all the same, so its result only says what is missing.
    const note = `Full ${stream} could not be saved; this is a partial preview (${lines} original lines, ${text.length} chars).`;
    return { text: `${preview}\n\n${note}` };
  }
  return {
    text: `${preview}\n\nFull ${stream} (${lines} lines, ${text.length} chars): ${path}`,
    artifact: { path, kind: "created", added: lines, removed: 0 },
  };
}

/** Without splitting: a runaway command prints millions. */
function countLines(text: string): number {
  let lines = text.endsWith("\n") ? 0 : 1;
  for (let index = text.indexOf("\n"); index !== -1; index = text.indexOf("\n", index + 1)) lines += 1;
  return lines;
}

// The user and other chats go on working in the folder while a command runs, and nothing tells who wrote a file.
import { readdir } from "node:fs/promises";
import { basename, matchesGlob } from "node:path";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { writtenCommands } from "../../permissions/commands/syntax/started-commands.ts";
import type { ArtifactChange } from "./artifact-delta.ts";

const largestFile = 1024 * 1024;

/**
 * The changes that the command accounts for: its text, its output and the files that it works with, such as its script or
 * all that a wildcard names, hold every word of the new file's name. Programs put names together, so the words may stand
 * apart, and numbers don't count.
 */
export async function ownArtifacts(
  host: CorvantaBackendHost,
  folder: string,
  { command, stdout, stderr }: Pick<ExecutionRecord, "command" | "stdout" | "stderr">,
  changes: readonly ArtifactChange[],
): Promise<ArtifactChange[]> {
  if (changes.length === 0) return [];
  const words = [...new Set(writtenCommands(command, hostPlatform()).flat())];
  const files = await Promise.all(words.map((word) => host.readProjectFile(folder, word, largestFile)));
  const changed = new Set(changes.map(({ path }) => basename(path)));
  const patterns = words.filter((word) => /[*?]/.test(word));
  const inputs = (patterns.length > 0 ? await readdir(folder) : []).filter(
    (name) => !changed.has(name) && patterns.some((pattern) => matchesGlob(name, pattern)),
  );
  const said = [command, stdout, stderr, ...inputs, ...files.map(({ bytes }) => bytes?.toString() ?? "")]
    .join("\n")
    .toLowerCase();
  return changes.filter(({ path }) =>
    basename(path)
      .toLowerCase()
      .split(/\P{L}+/u)
      .every((word) => said.includes(word)),
  );
}

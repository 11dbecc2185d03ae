// The user and other chats go on working in the folder while a command runs, and nothing tells who wrote a file.
import { basename } from "node:path";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { writtenCommands } from "../../permissions/commands/syntax/started-commands.ts";
import type { ArtifactChange } from "./artifact-delta.ts";

const largestFile = 1024 * 1024;

/**
 * The changes that the command accounts for: its text, its output and the files that it works with, such as its script,
 * hold every word of the new file's name. Programs put names together, so the words may stand apart, and numbers don't count.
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
  const said = [command, stdout, stderr, ...files.map(({ bytes }) => bytes?.toString() ?? "")].join("\n").toLowerCase();
  return changes.filter(({ path }) =>
    basename(path)
      .toLowerCase()
      .split(/\P{L}+/u)
      .every((word) => said.includes(word)),
  );
}

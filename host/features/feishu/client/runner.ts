import { stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import type { ClientRun, ClientRunOptions } from "../../../core/programs/clients/run-client.ts";
import { programThread } from "../../../core/programs/program-thread.ts";
import { waitForAbortableProvider } from "../../../core/wait-for-abortable-provider.ts";
import { parseJson } from "../account-file.ts";
import { invalidInput, profileError } from "../errors.ts";
import { type AnswerOf, LARK_COMMAND_SCHEMAS, type LarkCommand, type LarkCommandSpec } from "./command-table.ts";
import { type ClientExit, type ExitKind, NOT_PERMITTED, sanitizeLarkFailure } from "./failure.ts";
import { isValidLarkCliProfileBinding, type LarkCliProfile, sealedEnvironment } from "./profile.ts";

const MAX_COMMAND_TIMEOUT_MS = 120_000;
/** As long as the client itself waits for the user. */
export const MAX_AUTH_RESUME_TIMEOUT_MS = 10 * 60_000;
const MAX_OUTPUT_BYTES = 8 * 1024 * 1024;

export interface RunOptions {
  signal?: AbortSignal | undefined;
  cwd?: string;
}

export interface LarkClient {
  profile: LarkCliProfile;
  /** Installs or verifies the client, and returns the path of its executable. */
  executable(): Promise<string>;
}

interface LarkRunOptions extends Omit<ClientRunOptions, "env" | "maxOutputBytes"> {
  signal: AbortSignal;
}

/** Every run has the same environment, and the same working folder unless its command reads a file from another. */
export async function runLarkClient(
  { profile, executable }: LarkClient,
  words: readonly string[],
  { cwd = profile.configRoot, ...options }: LarkRunOptions,
): Promise<ClientRun> {
  const { signal } = options;
  // A download goes on for the next run.
  const path = await waitForAbortableProvider(executable(), signal).catch((error) => {
    if (signal.aborted) return null;
    throw error;
  });
  if (path === null) return { ending: "cancelled" };
  const limits = { env: sealedEnvironment(profile), maxOutputBytes: MAX_OUTPUT_BYTES };
  return programThread.runClient(path, words, { ...options, ...limits, cwd });
}

/** Runs the commands of the table, one process each. */
export class LarkCliCommandRunner {
  readonly profile: LarkCliProfile;
  readonly #client: LarkClient;
  readonly #lifetime: AbortSignal;

  /** When `lifetime` fires, running commands are cancelled and no other starts. */
  constructor(client: LarkClient, lifetime: AbortSignal) {
    this.profile = client.profile;
    this.#client = client;
    this.#lifetime = lifetime;
  }

  /** A runner whose commands also end with the signal. */
  until(signal: AbortSignal): LarkCliCommandRunner {
    return new LarkCliCommandRunner(this.#client, AbortSignal.any([this.#lifetime, signal]));
  }

  async run<Command extends LarkCommand>(spec: LarkCommandSpec<Command>, options: RunOptions = {}) {
    const { command, timeoutMs } = spec;
    const { cwd, signal: own } = options;
    const signal = own ? AbortSignal.any([this.#lifetime, own]) : this.#lifetime;
    const failure = (exitKind: ExitKind, exit?: ClientExit) => sanitizeLarkFailure(command, timeoutMs, exitKind, exit);
    if (signal.aborted) throw failure("cancelled");
    const words = commandLine(spec, this.profile);
    if (command === "docs.create" && !(await isFolder(cwd)))
      throw invalidInput("agenda.invalidLarkCommand", "lark-doc-create-cwd");

    const run = await runLarkClient(this.#client, words, { cwd, timeoutMs, signal });
    if (run.ending !== "exited") throw failure(run.ending === "overflow" ? "nonzero" : run.ending);
    const printed = parseJson(run.stdout);
    const answer = LARK_COMMAND_SCHEMAS[command].answer.safeParse(printed);
    // A login from which the company has withheld a permission is complete all the same, and works for the others.
    const isPartialLogin = command === "auth.login" && run.exitCode === NOT_PERMITTED && answer.success;
    if (run.exitCode !== 0 && !isPartialLogin) throw failure("nonzero", run);
    // The client goes on as the application when the user's login has gone. Its data isn't the user's.
    if (isRecord(printed) && printed.identity === "bot" && !command.startsWith("auth."))
      throw failure("nonzero", { exitCode: NOT_PERMITTED, stderr: "" });
    if (!answer.success) throw failure("schema");
    return answer.data as AnswerOf<Command>;
  }
}

export function commandLine({ command, args, timeoutMs }: LarkCommandSpec, profile: LarkCliProfile): string[] {
  if (!isValidLarkCliProfileBinding(profile)) throw profileError("lark-profile-binding");
  const row = Object.hasOwn(LARK_COMMAND_SCHEMAS, command) ? LARK_COMMAND_SCHEMAS[command] : null;
  const words = row?.serialize(args);
  const longest = "deviceCode" in args && args.deviceCode ? MAX_AUTH_RESUME_TIMEOUT_MS : MAX_COMMAND_TIMEOUT_MS;
  if (!row || !words || !(timeoutMs > 0 && timeoutMs <= longest))
    throw invalidInput("agenda.invalidLarkCommand", "lark-command-input");
  return [...row.path, ...words, "--profile", profile.profileId, ...row.outputFlag];
}

async function isFolder(path: string | undefined): Promise<boolean> {
  return !!path && isAbsolute(path) && (await stat(path).catch(() => null))?.isDirectory() === true;
}

import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import gateway from "../../../../resources/gateway.json" with { type: "json" };
import { watchForLink } from "../../../core/programs/clients/printed-link.ts";
import type { ClientRunOptions } from "../../../core/programs/clients/run-client.ts";
import { programThread } from "../../../core/programs/program-thread.ts";
import { isValidLarkCliProfileBinding, sealedEnvironment } from "../client/profile.ts";
import { type LarkClient, MAX_OUTPUT_BYTES } from "../client/runner.ts";
import { configurationError } from "../errors.ts";

const SHOW_TIMEOUT_MS = 15_000;
const SETUP_TIMEOUT_MS = 10 * 60_000;
const MISSING_PROFILE = /not[ _]configured|profile.{0,80}(not found|does not exist)|no (active )?profile/i;

/** The link to the page of Feishu's open platform on which the user creates the client's application. */
export function officialSetupUrl(output: string): string | null {
  const page = RegExp.escape(`https://${gateway.feishu.openPlatformHost}/page/cli?`);
  return URL.parse(new RegExp(`${page}\\S+`).exec(output)?.[0] ?? "")?.href ?? null;
}

/** Sees to it that the client has its profile, without which it can't authorize anybody. */
export class LarkConfigurationService {
  readonly #client: LarkClient;
  readonly #openAuthorizationUrl: (url: string) => Promise<void>;
  #configured = false;

  constructor(client: LarkClient, openAuthorizationUrl: (url: string) => Promise<void>) {
    if (!isValidLarkCliProfileBinding(client.profile)) throw configurationError("lark-config-profile");
    this.#client = client;
    this.#openAuthorizationUrl = openAuthorizationUrl;
  }

  async isConfigured(signal: AbortSignal): Promise<boolean> {
    if (this.#configured) return true;
    const { profileId, configRoot } = this.#client.profile;
    // A user who has never connected doesn't wait for the client's download to be told so.
    if (!existsSync(configRoot)) return false;
    const shown = await this.#run(["config", "show", "--profile", profileId], { timeoutMs: SHOW_TIMEOUT_MS, signal });
    this.#configured ||= shown.exitCode === 0;
    if (this.#configured || MISSING_PROFILE.test(`${shown.stdout}\n${shown.stderr}`)) return this.#configured;
    throw configurationError("lark-config-show");
  }

  /** Creating the profile leads the user through a page in the browser. */
  async ensureConfigured(signal: AbortSignal): Promise<void> {
    if (await this.isConfigured(signal)) return;
    const { profileId, configRoot } = this.#client.profile;
    await mkdir(configRoot, { recursive: true, mode: 0o700 });
    const noBrowser = new AbortController();
    let opening: Promise<void> | undefined;
    const watch = watchForLink(officialSetupUrl, (link) => {
      opening = this.#openAuthorizationUrl(link);
      opening.catch(() => noBrowser.abort());
    });
    const words = ["config", "init", "--new", "--name", profileId, "--brand", "feishu", "--lang", "zh"];
    const { exitCode } = await this.#run(words, {
      timeoutMs: SETUP_TIMEOUT_MS,
      signal: AbortSignal.any([signal, noBrowser.signal]),
      onOutput: watch.read,
    }).finally(() => {
      watch.stop();
      return opening;
    });
    if (exitCode !== 0 || !opening) throw configurationError("lark-config-init");
    this.#configured = true;
  }

  async #run(words: string[], options: Pick<ClientRunOptions, "timeoutMs" | "signal" | "onOutput">) {
    const env = sealedEnvironment(this.#client.profile);
    const run = await programThread.runClient(await this.#client.executable(), words, {
      ...options,
      env,
      maxOutputBytes: MAX_OUTPUT_BYTES,
    });
    if (run.ending === "exited") return run;
    throw configurationError(run.ending === "timeout" ? "lark-config-timeout" : "lark-config-process");
  }
}

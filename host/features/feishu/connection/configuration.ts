import { existsSync } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import gateway from "../../../../resources/gateway.json" with { type: "json" };
import { watchForLink } from "../../../core/programs/clients/printed-link.ts";
import type { ClientRunOptions } from "../../../core/programs/clients/run-client.ts";
import { isValidLarkCliProfileBinding } from "../client/profile.ts";
import { type LarkClient, runLarkClient } from "../client/runner.ts";
import { configurationError } from "../errors.ts";

const SHOW_TIMEOUT_MS = 15_000;
const SETUP_TIMEOUT_MS = 10 * 60_000;
/** The exit code for a profile that isn't there. */
const NOT_CONFIGURED = 2;

/** The link to the page of Feishu's open platform on which the user creates the client's application. */
export function officialSetupUrl(output: string): string | null {
  const pages = RegExp.escape(`https://${gateway.feishu.openPlatformHost}/page/`);
  return URL.parse(new RegExp(`${pages}(cli|launcher)\\?\\S+`).exec(output)?.[0] ?? "")?.href ?? null;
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
    if (this.#configured || shown.exitCode === NOT_CONFIGURED) return this.#configured;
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

  /** For settings without the secret that the client keeps elsewhere, as after a move to another computer. */
  async configureAnew(signal: AbortSignal): Promise<void> {
    await rm(this.#client.profile.configRoot, { recursive: true, force: true });
    this.#configured = false;
    await this.ensureConfigured(signal);
  }

  async #run(words: string[], options: Pick<ClientRunOptions, "timeoutMs" | "onOutput"> & { signal: AbortSignal }) {
    const run = await runLarkClient(this.#client, words, options);
    if (run.ending === "exited") return run;
    throw configurationError(run.ending === "timeout" ? "lark-config-timeout" : "lark-config-process");
  }
}

// The client's three commands of a login.
import { parseWecomAuthorizationUrl } from "../../../../shared/wecom/authorization-url.ts";
import { watchForLink } from "../../../core/programs/clients/printed-link.ts";
import { ensure } from "../errors.ts";
import { parseJson } from "../json.ts";
import { normalizeWecomIdentity } from "../runtime/identity.ts";
import type { WecomCommandRunner } from "../runtime/runner.ts";

/**
 * Five minutes, used both as the time limit of the login command and as the life of its link in
 * the connection service.
 */
export const QR_LIFETIME_MS = 300_000;

/** Returns when the user has scanned the code. A link that can't be handed on ends the command. */
export async function scanQrCode(
  runner: WecomCommandRunner,
  signal: AbortSignal,
  handOn: (link: string) => Promise<void>,
): Promise<void> {
  // Ends the command from inside, apart from the caller's signal.
  const refused = new AbortController();
  let handedOn: Promise<void> | undefined;
  const take = (link: string | null) => {
    // Only the first link is handed on, however often the output repeats it. A failure is caught
    // here and ends the command instead of waiting for a scan that can't come.
    if (link) handedOn ??= handOn(link).catch(() => refused.abort());
  };
  const watch = watchForLink(parseWecomAuthorizationUrl, take);
  const { exitCode, stdout } = await runner
    .run(["auth", "init", "--noninteractive", "--no-browser"], {
      signal: AbortSignal.any([signal, refused.signal]),
      timeoutMs: QR_LIFETIME_MS,
      onOutput: watch.read,
    })
    .finally(watch.stop);
  ensure(exitCode === 0, "WECOM_AUTH_INIT_QR");
  // Catches a link that the watcher missed, and does nothing if one was already taken.
  take(parseWecomAuthorizationUrl(stdout));
  await handedOn;
  // A zero exit code without a link handed on is still a failure.
  ensure(handedOn && !refused.signal.aborted, "WECOM_AUTH_INIT_QR");
}

export async function isLoggedIn(runner: WecomCommandRunner, signal?: AbortSignal): Promise<boolean> {
  const { exitCode, stdout } = await runner.run(["auth", "show", "--status"], { signal });
  // "Authorized" passes; "not authorized" fails by the lookbehind and "unauthorized" by the word
  // boundary.
  return exitCode === 0 && /(?<!\bnot\s)\bauthorized\b/i.test(stdout);
}

export async function askWhoami(runner: WecomCommandRunner, signal?: AbortSignal) {
  const result = await runner.run(["identity", "whoami"], { signal });
  return { result, identity: normalizeWecomIdentity(parseJson(result.stdout)) };
}

// The login that wrangler keeps itself, for a host without the connector.
import { startProgram } from "../../../core/programs/start-program.ts";
import { extractCloudflareAuthUrl } from "./read-output.ts";
import { appendCapturedOutput } from "./run-command.ts";
import { buildWranglerSpawn } from "./run-wrangler.ts";
import type { Wrangler } from "./runtime.ts";

/**
 * The address limit ends once wrangler has printed a login address; the whole limit runs from
 * start to end. A caller's own limits replace this object entirely, so both must be given.
 */
const limits = { addressMs: 15_000, wholeMs: 180_000 };

/** Resolves to the address that was opened; to null when the wrangler's signal has cancelled the login. */
export async function runWranglerLogin(
  wrangler: Wrangler | null,
  onAuthUrl: (address: string) => Promise<void>,
  { addressMs, wholeMs } = limits,
): Promise<string | null> {
  if (!wrangler) throw new Error("Cloudflare login runtime is unavailable.");
  const { signal, settings } = wrangler;
  // A signal that has already fired sends no second event, so the listener below would never hear
  // of it.
  if (signal?.aborted) return null;
  const { command, args, env } = buildWranglerSpawn(wrangler, ["login", "--browser=false"]);
  const { child, kill } = startProgram(command, args, { env });
  const { promise, resolve, reject } = Promise.withResolvers<string | null>();
  // Makes a handler for timers and events. Several may fire in one login: the first settles the
  // promise, the others change nothing.
  const fail = (message: string) => () => reject(new Error(message));
  const addressTimer = setTimeout(fail("Cloudflare login URL was not received in time."), addressMs);
  const wholeTimer = setTimeout(fail("Cloudflare login timed out."), wholeMs);
  const streams = [child.stdout, child.stderr];
  let output = "";
  let authUrl: string | null = null;
  let handOver: Promise<void> | undefined;

  function read(chunk: string): void {
    output = appendCapturedOutput(output, chunk);
    // Output is still collected after the address is found, because the close handler searches it
    // for the sentence of success.
    if (authUrl) return;
    // An address counts only once its line is whole.
    authUrl = extractCloudflareAuthUrl(output.slice(0, output.lastIndexOf("\n") + 1), settings.authorizationHosts);
    if (!authUrl) return;
    clearTimeout(addressTimer);
    console.error(`[CF-auth] opening ${authUrl.split("?")[0]}`);
    handOver = onAuthUrl(authUrl).catch(fail("Cloudflare authorization page could not be opened."));
  }

  for (const stream of streams) stream?.on("data", read);
  signal?.addEventListener("abort", () => resolve(null));
  child.once("error", fail("Cloudflare login failed to start.")).once("close", async (code, endedBy) => {
    // Lets a page that can't be opened reject with its own message before the exit code is judged.
    await handOver;
    const ending = `exit ${code}, signal ${endedBy ?? "none"}`;
    console.error(`[CF-auth] login ended (${ending})`);
    // Code 0 alone proves no login: a program that prints nothing and exits with 0 is rejected.
    if (code === 0 && authUrl && output.includes("Successfully logged in.")) resolve(authUrl);
    else reject(new Error(`Cloudflare login failed (${ending}).`));
  });

  try {
    return await promise;
  } finally {
    clearTimeout(addressTimer);
    clearTimeout(wholeTimer);
    for (const stream of streams) stream?.off("data", read);
    // Runs on every way out, so a cancelled or overdue login doesn't leave its program waiting.
    kill();
  }
}

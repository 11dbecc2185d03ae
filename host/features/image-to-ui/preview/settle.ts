// A generated page may load for ever or run an endless script, so every wait for it has a limit.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { HiddenPage } from "../../../../shared/system/hidden-pages.ts";

export const LOAD_TIMEOUT_MS = 20_000;
export const SETTLE_TIMEOUT_MS = 10_000;
export const CAPTURE_TIMEOUT_MS = 10_000;

const scriptPath = join(import.meta.dirname, "../../../../resources/image-to-ui/preview-page.js");

/**
 * Gives the result of the work, or fails at the time limit or the signal, whichever comes first.
 * The work itself isn't stopped; it only loses the race.
 */
export async function withTimeout<Value>(work: Promise<Value>, timeoutMs: number, signal?: AbortSignal) {
  const end = Promise.withResolvers<never>();
  const abort = () => end.reject(new Error("preview aborted"));
  const timer = setTimeout(() => end.reject(new Error("preview timeout")), timeoutMs);
  signal?.addEventListener("abort", abort);
  // A signal that has already fired sends no further event, so the listener alone would miss it.
  if (signal?.aborted) abort();
  try {
    return await Promise.race([end.promise, work]);
  } finally {
    // A timer left running would keep the process alive, and listeners would pile up on a signal
    // that serves many calls.
    clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
  }
}

/** Calls a function of the script that knows how to look at a generated page. */
export async function callInPage(
  page: HiddenPage,
  name: "settleElements" | "loadFonts" | "lacksScripts" | "collectImageToUiAssetVisibility",
  signal?: AbortSignal,
): Promise<unknown> {
  // The text runs inside a function body, where "export" would be a syntax error.
  const script = (await readFile(scriptPath, "utf8")).replace(/^export /gm, "");
  return withTimeout(page.runScript(`(() => {\n${script}\nreturn ${name}();\n})()`), SETTLE_TIMEOUT_MS, signal);
}

/**
 * Each step has its own limit, so a slow page may take 20 + 10 + 10 seconds before the last short
 * pause.
 */
export async function loadAndSettle(page: HiddenPage, html: string, signal?: AbortSignal): Promise<void> {
  await withTimeout(page.loadHtml(html), LOAD_TIMEOUT_MS, signal);
  await settle(page, signal);
}

async function settle(page: HiddenPage, signal?: AbortSignal): Promise<void> {
  await callInPage(page, "settleElements", signal);
  await callInPage(page, "loadFonts", signal);
  await withTimeout(wait(50), SETTLE_TIMEOUT_MS, signal);
}

/**
 * A new size changes the layout, so the page has to settle again before it is measured or
 * captured.
 */
export async function resizeAndSettle(
  page: HiddenPage,
  { width, height }: { width: number; height: number },
  signal?: AbortSignal,
): Promise<void> {
  await withTimeout(page.resize(width, height), SETTLE_TIMEOUT_MS, signal);
  await settle(page, signal);
}

// A page that runs an endless script answers nothing, so every call to it has a limit.
import type { HiddenPage, PageArea, PagePicture } from "../../../../shared/system/hidden-pages.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";

/**
 * A class of its own lets a caller tell an expired limit from a failure of the work itself.
 */
export class PageTimeoutError extends Error {}

/**
 * Expiry rejects the returned promise but doesn't stop the work, which goes on until it settles or
 * its page is closed. If the work rejects later, the race has already handled that promise.
 */
export async function withinLimit<Value>(work: Promise<Value>, timeoutMs: number, message: string): Promise<Value> {
  const expiry = Promise.withResolvers<never>();
  const timer = setTimeout(() => expiry.reject(new PageTimeoutError(message)), timeoutMs);
  try {
    return await Promise.race([work, expiry.promise]);
  } finally {
    // Also runs when the work fails. A timer left behind would keep the process awake until it
    // fired.
    clearTimeout(timer);
  }
}

/**
 * Seconds are rounded, so 1500 ms reads as 2 seconds and 400 ms as 0.
 */
export const timedOut = (label: string, timeoutMs: number): string =>
  `${label} timed out after ${Math.round(timeoutMs / 1000)} seconds.`;

export const loadUrlWithTimeout = (page: HiddenPage, url: string, timeoutMs: number): Promise<void> =>
  withinLimit(page.load(url), timeoutMs, `Timed out loading ${url}`);

export function runScriptWithTimeout(page: HiddenPage, script: string, timeoutMs: number, label: string) {
  return withinLimit(page.runScript(script), timeoutMs, timedOut(label, timeoutMs));
}

export function capturePageWithTimeout(page: HiddenPage, timeoutMs: number, label: string, area?: PageArea) {
  return withinLimit(page.capture(area), timeoutMs, timedOut(label, timeoutMs));
}

/**
 * A failed reset costs only a flag and a warning, and the picture is still taken. A failed capture
 * rejects.
 */
export async function captureAfterBestEffortScrollReset(options: {
  reset(): Promise<unknown>;
  capture(): Promise<PagePicture>;
  onResetWarning?(message: string): void;
  warningFlag: string;
}): Promise<{ image: PagePicture; qualityFlags: string[] }> {
  const qualityFlags: string[] = [];
  try {
    await options.reset();
  } catch (error) {
    options.onResetWarning?.(errorMessage(error));
    qualityFlags.push(options.warningFlag);
  }
  return { image: await options.capture(), qualityFlags };
}

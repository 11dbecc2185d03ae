import type { Installer } from "../../desktop/desktop-runtime.ts";
import { createSignal } from "../../shared/signal.ts";

/** An installer that replaces nothing: it only tells which file it was given. */
export function createStandInInstaller(onInstall: Installer["quitAndInstall"]) {
  const prepared = createSignal();
  return {
    prepared,
    failed: createSignal<Error>(),
    prepare: () => void setTimeout(prepared.emit),
    quitAndInstall: onInstall,
  } satisfies Installer;
}

/*
 * Stands in for the desktop shell with objects in memory, so that a host can run without windows
 * or dialogs. A test puts answers into a queue before the host asks, and afterwards reads the
 * lists of dialogs, opened and revealed paths and notifications. The host and the test share those
 * arrays and signals, so what one side pushes or emits reaches the other at once. Hidden pages are
 * the exception: they open in a real browser.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { openHiddenPage } from "../desktop/checkout/hidden-pages/hidden-page.ts";
import { createSignal } from "../shared/signal.ts";
import type { MediaAccess } from "../shared/system/media-access.ts";
import type { NotificationOptions } from "../shared/system/notifications.ts";
import type { HostDesktop } from "./host-desktop.ts";
import { joinQuitGuards } from "./shell/quit-guards.ts";
import { createTestFolder } from "./test-folder.fixture.ts";

function showNotification(options: NotificationOptions) {
  // Closing from the host's side emits the same signal as a dismissal that the test plays, so
  // listeners hear both alike.
  const closed = createSignal();
  const signals = { shown: createSignal(), failed: createSignal<string>(), clicked: createSignal(), closed };
  return { ...options, ...signals, actionPressed: createSignal<number>(), close: () => closed.emit() };
}

/** A desktop for `createTestHost(folder, { desktop })`: the test plays the user, and sees what the user was shown. */
export function createTestDesktop() {
  const root = createTestFolder();
  const checkout = join(import.meta.dirname, "..");
  /** The user's next answers to dialogs: a path, several, or a button's index. Without one the user cancels. */
  const answers: (string | string[] | number)[] = [];
  const dialogs: { title: string }[] = [];
  const opened: string[] = [];
  const revealed: string[] = [];
  const notified: ReturnType<typeof showNotification>[] = [];
  const focusChanged = createSignal<boolean>();
  let isFocused = true;
  let quitGuard: (() => Promise<boolean>) | null = null;
  // The flag follows the signal, so a test that emits focusChanged also changes what isFocused()
  // returns.
  focusChanged.on((focused) => {
    isFocused = focused;
  });

  async function answerTo<Answer>(dialog: { title: string }, cancelled: Answer): Promise<Answer> {
    dialogs.push(dialog);
    // Answers are used up in order, one for each dialog, whatever its kind. Only a missing or null
    // answer counts as cancelling, so a button index of 0 is a real answer.
    return (answers.shift() as Answer | undefined) ?? cancelled;
  }
  // A push returns the new length, so the result is true once the path is recorded. A path that
  // doesn't exist gives false and leaves no record.
  const show = (shown: string[]) => async (path: string) => existsSync(path) && shown.push(path) > 0;
  // The same step scrambles and restores, since applying XOR twice with one value cancels out:
  // 0x41 becomes 0x1b, and 0x1b becomes 0x41 again.
  const scramble = (bytes: Uint8Array) => bytes.map((byte) => byte ^ 0x5a);

  const desktop = {
    packaged: false,
    folders: {
      application: checkout,
      resources: join(checkout, "resources"),
      documents: join(root, "Documents"),
      downloads: join(root, "Downloads"),
      temporary: root,
    },
    // Flattening lets a test queue a single path as a plain string; a cancelled dialog gives an
    // empty list.
    chooseFiles: async (options) => [await answerTo<string | string[]>(options, [])].flat(),
    chooseFolder: (options) => answerTo<string | null>(options, null),
    chooseSavePath: (options) => answerTo<string | null>(options, null),
    // Cancelling picks the dialog's cancel button or, if it names none, the last one: index 2 of
    // three buttons.
    ask: (options) => answerTo(options, options.cancelButton ?? options.buttons.length - 1),
    guardQuit: joinQuitGuards((mayQuit) => {
      quitGuard = mayQuit;
    }),
    openAddress: async (address) => /^https?:/.test(address) && opened.push(address) > 0,
    openPath: show(opened),
    openPageFile: show(opened),
    revealPath: show(revealed),
    // Real ones, in a browser without a window.
    hiddenPages: { open: (options) => openHiddenPage(options) },
    mediaAccess: ((_device) => "granted") as MediaAccess,
    notifications: {
      supported: true as boolean,
      senderId: "test",
      show(options) {
        notified.push(showNotification(options));
        // Returns the very object that was recorded, so a test can emit "clicked" on it and the
        // host hears it.
        return notified.at(-1)!;
      },
    },
    secureStorage: {
      available: true as boolean,
      encrypt: (text) => scramble(new TextEncoder().encode(text)),
      decrypt: (bytes) => new TextDecoder().decode(scramble(bytes)),
    },
    resumed: createSignal(),
    focusChanged,
    isFocused: () => isFocused,
    focus: () => focusChanged.emit(true),
  } satisfies HostDesktop;
  /** The user quits. Returns false if the application stays. */
  const tryQuitting = async () => quitGuard?.() ?? true;
  return { ...desktop, tryQuitting, answers, dialogs, opened, revealed, notified };
}

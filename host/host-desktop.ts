import type { Signal } from "../shared/signal.ts";
import type { OpenDialogOptions, QuestionDialogOptions, SaveDialogOptions } from "../shared/system/dialogs.ts";
import type { ApplicationFolders } from "../shared/system/folders.ts";
import type { HiddenPages } from "../shared/system/hidden-pages.ts";
import type { MediaAccess } from "../shared/system/media-access.ts";
import type { Notifications } from "../shared/system/notifications.ts";
import type { SecureStorage } from "../shared/system/secure-storage.ts";

/**
 * What a subject may ask of the desktop. Dialogs open over the main window; word them in the page's language, with
 * `textReader(texts, () => host.preferences.language)`. A cancelled dialog gives an empty list or null.
 */
export interface HostDesktop {
  readonly packaged: boolean;
  readonly folders: ApplicationFolders;
  chooseFiles(options: Omit<OpenDialogOptions, "select">): Promise<string[]>;
  chooseFolder(options: Omit<OpenDialogOptions, "select" | "several" | "filters">): Promise<string | null>;
  chooseSavePath(options: SaveDialogOptions): Promise<string | null>;
  /** Returns the index of the pressed button. */
  ask(options: QuestionDialogOptions): Promise<number>;
  /** While guards are set, the user's quit takes effect only if each returns true. A reason has one guard at a time. */
  guardQuit(
    reason: "paid-work" | "recording" | "running-work" | "unsaved-edits",
    mayQuit: (() => Promise<boolean>) | null,
  ): void;
  /** Opens an http or https address in the user's browser. These four return false when they could not. */
  openAddress(address: string): Promise<boolean>;
  /** Opens a file or folder with its default program. What that would run, such as a script, is only revealed. */
  openPath(path: string): Promise<boolean>;
  /** Opens an .html file by its file address, for a system that has no default program for it. */
  openPageFile(path: string): Promise<boolean>;
  /** Shows an item selected in the file manager. */
  revealPath(path: string): Promise<boolean>;
  readonly hiddenPages: HiddenPages;
  readonly mediaAccess: MediaAccess;
  readonly notifications: Notifications;
  /** For files in a format of their own; everything else is sealed with `host.options.secretBox`. */
  readonly secureStorage: SecureStorage;
  /** The machine has woken from sleep. */
  readonly resumed: Signal;
  /** The main window has got or lost the focus. */
  readonly focusChanged: Signal<boolean>;
  isFocused(): boolean;
  /** Brings the main window to the front. */
  focus(): void;
}

/** For operations that make no sense without a desktop. */
export function desktopOf(host: { options: { desktop?: HostDesktop } }): HostDesktop {
  if (!host.options.desktop) throw new Error("This host runs without a desktop.");
  return host.options.desktop;
}

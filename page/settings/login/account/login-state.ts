import type { accountState } from "../../../shell/state/account.ts";

/** What the way into the workbench reads and writes of the page's state. */
export type LoginState = ReturnType<typeof accountState> & {
  settingsSaveStatus: string;
  /** The model list while it is being edited in the settings. */
  accountModelSelectionDraft?: string[] | null;
};

/** The studio for pictures and videos, which works through the same account. */
export interface MediaStudio {
  open(view: "image" | "video"): void;
  /** From now on it asks nothing, and drops what it has asked, until `resumeAccount`. */
  suspendAccount(): void;
  resumeAccount(): void;
  /** Forgets whose pictures and favourites it shows. */
  forgetAccount(): void;
}

import type { accountState } from "../../../shell/state/account.ts";

/** What the way into the workbench reads and writes of the page's state. */
export type LoginState = ReturnType<typeof accountState> & {
  settingsSaveStatus: string;
  /** The model list while it is being edited in the settings. */
  accountModelSelectionDraft?: string[] | null;
};

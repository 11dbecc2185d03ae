import type { PageState } from "../shell/state.ts";

/** What the sections of the settings use of the page. */
export interface SettingsPage {
  state: PageState;
  render(): void;
  /** Reads the workbench again after a change, and leaves the view where it is. Never rejects: it reports a failure itself. */
  refreshWorkbench(): Promise<void>;
  setRuntimeError(lead: string, error: unknown): void;
  clearRuntimeError(): void;
}

import type { PageState } from "../shell/state.ts";

/** What the sections of the settings use of the page. */
export interface SettingsPage {
  state: PageState;
  render(): void;
  /** Reads the workbench again and leaves the view where it is. */
  refreshWorkbench(): Promise<unknown>;
  setRuntimeError(lead: string, error: unknown): void;
  clearRuntimeError(): void;
}

import type { SettingsPage } from "../settings-page.ts";

export interface SaveTexts {
  saved: string;
  /** Without it a failure leaves the status line as it was. */
  failed?: string;
  /** What the error notice says was tried. */
  lead: string;
}

/** Runs a change of the host's settings, reads what follows from it, and reports. Returns true if the change was saved. */
export async function reportedSave(
  page: SettingsPage,
  save: () => Promise<unknown>,
  texts: SaveTexts,
): Promise<boolean> {
  try {
    await save();
    page.state.settingsSaveStatus = texts.saved;
    page.clearRuntimeError();
    await page.refreshWorkbench();
    return true;
  } catch (error) {
    page.state.settingsSaveStatus = texts.failed ?? page.state.settingsSaveStatus;
    page.setRuntimeError(texts.lead, error);
    return false;
  } finally {
    page.render();
  }
}

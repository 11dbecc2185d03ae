import type { TemplateResult } from "lit-html";

/** What the settings show of subjects that import them; each joins from its `glue.ts`. */
export interface SettingsNeighbours {
  /** The tour's section, which has no tab until it has joined. */
  gettingStarted?(): TemplateResult;
}

export const neighbours: SettingsNeighbours = {};

export function joinSettings(members: SettingsNeighbours): void {
  Object.assign(neighbours, members);
}

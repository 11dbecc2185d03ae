import type { PageServices } from "./panel.ts";

export type FeatureStart = (page: PageServices) => void;

/**
 * The one list of the features that act before their panel opens: one function of each `glue.ts`, called once when the
 * page loads, before the workbench has been read. Whatever these files import is part of every start, so they leave the
 * work to their panel:
 *
 *     export function startHtmlStudio(page: PageServices): void {
 *       joinConversation({ editHtmlArtifact: async (path) => (await page.open("plugin-html-studio"))?.edit(path) });
 *     }
 */
export const starts: readonly FeatureStart[] = [];

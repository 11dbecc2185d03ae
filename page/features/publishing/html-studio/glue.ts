import { joinConversation } from "../../../conversation/neighbours.ts";
import type { PageServices } from "../../panel.ts";

export function startHtmlStudio(page: PageServices): void {
  joinConversation({ editHtmlArtifact: async (path) => (await page.open("plugin-html-studio"))?.edit(path) });
}

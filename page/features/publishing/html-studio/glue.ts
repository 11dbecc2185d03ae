/*
 * Lets the conversation open an HTML artifact in the studio's panel, in the latest version found
 * for its path.
 */
import { latestVersionOf } from "../../../conversation/artifacts/latest-version.ts";
import { joinConversation } from "../../../conversation/neighbours.ts";
import type { PageServices } from "../../panel.ts";

export function startHtmlStudio(page: PageServices): void {
  joinConversation({
    async editHtmlArtifact(path) {
      const panel = await page.open("plugin-html-studio");
      // Without a panel, the version isn't looked up either.
      panel?.edit(await latestVersionOf(path));
    },
  });
}

import { expect, test } from "vitest";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { openComposer } from "../composer.fixture.ts";
import { setComposerText } from "../editing/composer-text.ts";
import { refreshMentions } from "./mentions.ts";

test("a late answer for fewer letters doesn't replace the files found for more", async () => {
  const answers: Record<string, PromiseWithResolvers<string[]>> = {};
  openComposer({
    async searchMentions({ query }) {
      answers[query] = Promise.withResolvers();
      const paths = await answers[query].promise;
      return paths.map((path) => ({ path, label: path, detail: "", kind: "file" as const }));
    },
  });
  const searches = ["@r", "@report"].map((text) => {
    setComposerText(text);
    return refreshMentions();
  });
  answers.report!.resolve(["/project/deep/report.md"]);
  await searches[1];
  answers.r!.resolve(["/project/readme.md"]);
  await searches[0];
  render();
  expect(el.composerMentionPanel.querySelectorAll("[role=option]")).toHaveLength(1);
});

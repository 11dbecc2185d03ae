/*
 * Runs the mention panel in a real browser page, from the text in the composer to the chosen
 * entry. The tests set the shared state, call refreshMentions and hold back the host's answers
 * with promises, so that the order of arrival is theirs to decide.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { openComposer, skill } from "../composer.fixture.ts";
import { setComposerText } from "../editing/composer-text.ts";
import { composerMentionEntries, refreshMentions } from "./mentions.ts";

test("of two skills with one name, the chosen one is bound", async () => {
  openComposer();
  const named = { name: "Review", commandHint: "$review" };
  // Both skills have the same name and hint, so only the scope's label tells their options apart.
  const [project, own] = [
    skill("project", { ...named, scope: "workspace", status: "disabled" }),
    skill("own", { ...named, scope: "personal" }),
  ];
  state.skillRegistry = { skills: [project, own], lastUpdatedAt: "" };
  setComposerText("/rev");
  await refreshMentions();
  await page.getByRole("option", { name: /个人技能/ }).click();
  expect(state.activeComposerSkillId).toBe("own");

  // With both enabled, a choice looked up by name could bind the project's skill, which comes
  // first. The entry's key is the skill's id, so "own" is expected.
  state.skillRegistry = { skills: [{ ...project, status: "enabled" }, own], lastUpdatedAt: "" };
  setComposerText("/rev");
  await refreshMentions();
  await expect.element(page.getByRole("option", { name: /工作区技能/ })).toBeVisible();
  await page.getByRole("option", { name: /个人技能/ }).click();
  expect(state.activeComposerSkillId).toBe("own");
});

test("a late answer for fewer letters doesn't replace the files found for more", async () => {
  // One promise for each query, so that the test can answer them in any order.
  const answers: Record<string, PromiseWithResolvers<string[]>> = {};
  openComposer({
    async searchMentions({ query }) {
      answers[query] = Promise.withResolvers();
      const paths = await answers[query].promise;
      return paths.map((path) => ({ path, label: path, detail: "", kind: "file" as const }));
    },
  });
  // Both searches start before either is answered, so the second outdates the first.
  const searches = ["@r", "@report"].map((text) => {
    setComposerText(text);
    return refreshMentions();
  });
  await expect.element(page.getByText("正在查找…")).toBeVisible();
  answers.report!.resolve(["/project/deep/report.md"]);
  await searches[1];
  answers.r!.resolve(["/project/readme.md"]);
  await searches[0];
  render();
  // Had the late answer been stored, report.md would be gone, and readme.md doesn't contain
  // "report", so no option would be left.
  expect(el.composerMentionPanel.querySelectorAll("[role=option]")).toHaveLength(1);
});

test("the entry to which the user has gone stays selected when better ones arrive", async () => {
  const found = Promise.withResolvers<void>();
  openComposer({
    searchMentions: () =>
      found.promise.then(() => [{ path: "/project/readme.md", label: "readme.md", detail: "", kind: "file" as const }]),
  });
  state.recentMentionPaths = ["/a/readme.md", "/b/readme.md"];
  setComposerText("@readme");
  const search = refreshMentions();
  // Stands for one press of the down arrow: index 1 is "/b/readme.md".
  state.composerMentionSelection = 1;
  found.resolve();
  await search;
  // The host's file goes in front, so the chosen entry moves from index 1 to 2 and the selection
  // follows its path.
  expect(composerMentionEntries()[state.composerMentionSelection]?.path).toBe("/b/readme.md");
  expect(composerMentionEntries()[0]?.path).toBe("/project/readme.md");
});

/*
 * Mounts the whole tab on a small host and changes the language between hiding and showing it,
 * which has to build the screens anew.
 */
import { expect, onTestFinished, test } from "vitest";
import { setLanguage } from "../../texts/texts.ts";
import type { StudioPage } from "../prompt-studio/studio-page.ts";
import { mount } from "./tab.ts";

test("after a change of the language the studio speaks the new one", async () => {
  // The language is shared by the whole page. Registered first, so that it is set back even if an
  // expectation fails.
  onTestFinished(() => setLanguage("zh-CN"));
  // Without projects the studio asks for the mode, whose words the test looks for.
  const api: Partial<StudioPage["api"]> = {
    getPromptCorvantaDramaVersion: async () => 1,
    listPromptCorvantaDramaProjects: async () => ({ projects: [], templates: [] }),
    getPromptCorvantaDramaDirectorStatus: async () => ({ available: false }),
    ensurePromptCorvantaDramaDefaultAssets: async () => ({ assets: [] }),
    listPromptCorvantaDramaAssets: async () => [],
  };
  const billing = { load: async () => {}, models: () => [] };
  const page = {
    api,
    whileShown: () => new AbortController().signal,
    vetoLeaving() {},
    studios: { billing: { image: billing, video: billing } },
  } as unknown as StudioPage;
  const place = () => document.body.appendChild(document.createElement("div"));
  const root = place();
  const tab = mount(root, page, place());
  tab.show?.();
  await expect.poll(() => root.textContent).toContain("专业制作");

  tab.hide?.();
  setLanguage("en-US");
  tab.show?.();
  await expect.poll(() => root.textContent).toContain("Professional");
  // One Han character left anywhere would be a text kept from the first drawing.
  expect(root.textContent).not.toMatch(/\p{Script=Han}/u);
});

/*
 * Asks one question on a test desktop that hasn't been told how to answer, then checks that this
 * counts as declined and that the recorded dialog has its second button, 确认, as the default.
 */
import { expect, test } from "vitest";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { createSkillDialogs } from "./skill-dialogs.ts";

test("the question's accent is on confirming, and closing it declines", async () => {
  const desktop = createTestDesktop();
  const dialogs = createSkillDialogs(createTestHost(createTestFolder(), { desktop }));
  expect(await dialogs.confirm("保存技能", ["report"])).toBe(false);
  expect(desktop.dialogs).toMatchObject([{ buttons: ["取消", "确认"], defaultButton: 1 }]);
});

/*
 * Renders the log settings and checks that clearing the command history is offered while resetting
 * the model routes isn't.
 */
import { expect, test } from "vitest";
import { mountSection } from "../settings-page.fixture.ts";
import { logSettings } from "./log-settings.ts";

test("a user who couldn't switch the models on again isn't offered to switch them off", () => {
  mountSection((page) => () => logSettings(page.state), {});
  expect(document.body.textContent).toContain("清除命令历史");
  expect(document.body.textContent).not.toContain("重置模型路由");
});

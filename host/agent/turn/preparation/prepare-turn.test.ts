/*
 * Checks the naming of a thread through `showPrompt` alone, without running a turn.
 */
import { expect, test } from "vitest";
import { openHost } from "../../../sessions/admission/working-host.fixture.ts";
import { turnOwner } from "../turn-record.ts";
import { showPrompt } from "./prepare-turn.ts";

test("a thread keeps the name of its first prompt, also when that got no answer", () => {
  const { host } = openHost();
  const { id } = host.createSessionDraft();
  // Each prompt serves as its own message id, so the second isn't taken for one already shown.
  const titles = ["First", "Second"].map((prompt) => showPrompt(host, turnOwner(id, prompt, {}), { prompt }).title);
  expect(titles).toEqual(["First", "First"]);
});

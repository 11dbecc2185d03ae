/*
 * Checks which title a stored thread gets back, given one user message, for titles cut short,
 * unrelated to it, holding a skill or overruled by the user.
 */
import { expect, test } from "vitest";
import { createStarterSession } from "../../core/records/session-builders.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { restoreLegacySessionTitle } from "./legacy-title.ts";

// "Something else..." stays, as the prompt does not begin with "Something else".
test.each([
  ["Plan the tr...", " ", "Plan the trip to Suzhou"],
  ["Something else...", " ", "Something else..."],
  ["Skill instructions: be brief", " ", "Plan the trip to Suzhou"],
  ["Plan the tr...", " Trip ", "Trip"],
])("the stored title %j, named %j by the user", (title, customTitle, restored) => {
  const messages = [createMessage("user", "You", "Plan the trip to Suzhou")];
  expect(restoreLegacySessionTitle({ ...createStarterSession(), title, customTitle, messages })).toBe(restored);
});

/*
 * Checks the choice of a skill for a submission: by id when one is given, otherwise by a command
 * that opens the prompt.
 */
import { expect, test } from "vitest";
import { resolveSubmissionSkill } from "./submission-skill.ts";

const skill = { status: "enabled", useInConversation: true };
const skills = [
  { ...skill, id: "off", status: "disabled", commandHint: "$off" },
  { ...skill, id: "silent", useInConversation: false },
  { ...skill, id: "workspace-skill:notes" },
  { ...skill, id: "release", commandHint: "$deploy" },
];

// An id that names no usable skill doesn't fall back to the prompt, so `off` with "/deploy"
// chooses nothing although `release` answers to that command.
test.each([
  [{ prompt: "/Deploy now" }, "release"],
  [{ prompt: "$notes" }, "workspace-skill:notes"],
  [{ prompt: "expanded text", displayPrompt: " /release" }, "release"],
  [{ prompt: "please /deploy" }, undefined],
  [{ prompt: "/silent" }, undefined],
  [{ prompt: "/deploy", skillId: "off" }, undefined],
  [{ prompt: "anything", skillId: "release" }, "release"],
])("%o chooses %s", (submission, id) => {
  // `?.id` turns a null result into the undefined of the table.
  expect(resolveSubmissionSkill(submission, skills)?.id).toBe(id);
});

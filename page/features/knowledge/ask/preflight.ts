import type { Workspace } from "../workspace.ts";

/** Stand-in until the capability gates are built: every question is answered by words. */
export function createAnswerPreflight(
  workspace: Workspace,
  answer: (question: string, mode: "auto" | "local-text") => Promise<void>,
) {
  return {
    async request(question: string) {
      workspace.say("local-search");
      await answer(question, "local-text");
    },
    cancel() {},
  };
}

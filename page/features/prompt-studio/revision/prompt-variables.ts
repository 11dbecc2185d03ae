import { groupPromptCustomizationTokens, parsePromptCustomizationTokens } from "../prompt-fields/find-fields.ts";
import type { PromptVariable } from "./collaboration.ts";

/** The fields that the user fills in, each with what the prompt holds in its places. */
export function promptCorvantaAiVariables(prompt: string): PromptVariable[] {
  return groupPromptCustomizationTokens(parsePromptCustomizationTokens(prompt))
    .filter(({ kind }) => kind === "replacement")
    .map(({ label, tokens }) => {
      const values = new Set(tokens.map(({ start, end }) => prompt.slice(start, end)));
      return { label, value: [...values].join(" / ") };
    });
}

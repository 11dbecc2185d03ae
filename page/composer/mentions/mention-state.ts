import { state } from "../../shell/state.ts";

export function closeComposerMentions(): void {
  state.composerMentionQuery = "";
  state.composerMentionResults = [];
  state.composerMentionSelection = 0;
}

/** Moves paths to the front of the recent ones. */
export function rememberMentionPaths(paths: readonly string[], limit: number): void {
  state.recentMentionPaths = [...new Set([...paths, ...state.recentMentionPaths])].slice(0, limit);
}

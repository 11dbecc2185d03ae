import { withoutOwnTags } from "../../core/foreign-text.ts";
import type { SkillCatalogEntry } from "./skills-instructions.ts";

/** What the fragments take from the prompt context of a request. */
export interface FragmentContext {
  /** Empty when the session works in no folder. */
  workspacePath: string;
  suppressNetworkSearch?: boolean;
  /** Of the expert who was chosen for the turn. */
  expertInstructions?: readonly string[];
  /** What the model may read in this turn. */
  skillCatalog?: readonly SkillCatalogEntry[];
  /** The rule documents of the workspace; the first ones matter most. */
  workspaceInstructions?: readonly ContextDocument[];
  memoryFacts?: readonly string[];
  /** Recalled files; the first ones matter most. */
  memoryArtifacts?: readonly ContextDocument[];
  /** What the session waits to go on with. */
  pendingIntentFact?: string;
  /** Paths of the files that the session produced. */
  sessionArtifacts?: readonly string[];
  /** The WeCom documents and uploads that the session has seen. */
  wecomFacts?: readonly string[];
}

export interface ContextDocument {
  path: string;
  content: string;
}

export type FragmentKey =
  | "environment_context"
  | "active_instructions"
  | "skills_instructions"
  | "workspace_instructions"
  | "memory"
  | "session_state";

/** A block of the history that says what holds from there on; the newest one of a key counts. */
export interface ContextFragment {
  key: FragmentKey;
  text: string;
  /** There is nothing to say, so it only matters as the end of an earlier one. */
  empty: boolean;
}

/** The same lines always give the same text: a fragment is recorded when its text has changed. */
export function fragment(key: FragmentKey, lines: readonly string[], emptyText?: string): ContextFragment {
  const empty = lines.length === 0;
  // A rule or a remembered file could close the block, and open another.
  const body = empty && emptyText ? [emptyText] : lines.map(withoutOwnTags);
  return { key, text: [`<${key}>`, ...body, `</${key}>`].join("\n"), empty };
}

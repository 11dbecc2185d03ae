import type { RequestPromptContext } from "../../providers/wire/assembly/request-assembly.ts";
import type { FragmentContext } from "../fragments/fragment.ts";

/** What the history keeps of a skill. */
export interface InstructedSkill {
  id: string;
  name: string;
  summary: string;
  skillMarkdown?: string | null;
}

/** What the history reads from a turn's prompt context, and what preparing a request adds to it. */
export interface HistoryPromptContext extends FragmentContext, RequestPromptContext {
  currentPrompt: string;
  /** The skills that the active expert requires. */
  expertSkills?: readonly InstructedSkill[];
  /** The turn that a prepared request belongs to. */
  turnId?: string;
}

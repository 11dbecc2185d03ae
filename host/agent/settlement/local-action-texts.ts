/*
 * Supplies the wording for actions that the host stages itself, with nothing executed here. Two
 * tables split the actions into those that run at once and those that wait for approval, and a PDF
 * scan stands in both because its permission level decides. immediateActionTexts makes that
 * choice, and localActionActivity builds on it to describe the same action as three progress
 * entries. The staging sentences are separate and depend on the action type alone.
 */
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ActivityEntry } from "../../../shared/agent/execution-outline.ts";
import type { LocalActionIntent, LocalActionType } from "../../../shared/agent/local-action-intent.ts";
import { resolveLocalActionTargetLabel } from "../../actions/local/local-action-command.ts";

/**
 * The first three texts are for the runtime summary and step, the last two for the activity
 * entries.
 */
interface ImmediateActionTexts {
  currentPhase: string;
  nextStep: string;
  stepTitle: string;
  /** What the prompt was taken for. */
  request: string;
  /**
   * Shown as the detail of the last activity entry, which is still running or queued at that time,
   * hence the future tense.
   */
  outcome: string;
}

/**
 * An action type that is missing here is worded as one awaiting approval. The table is partial, so
 * the type checker doesn't point out a new type without an entry.
 */
const immediateActions: Partial<Record<LocalActionType, ImmediateActionTexts>> = {
  "inspect-image": {
    currentPhase: "Inspecting local image",
    nextStep: "Capture real image metadata from local runtime and return a grounded response.",
    stepTitle: "Local read staged",
    request: "a local image inspect request",
    outcome: "The local shell will inspect image metadata directly and return grounded output to the thread.",
  },
  "read-web": {
    currentPhase: "Fetching explicit URL",
    nextStep: "Capture grounded readable web content from the explicit URL and summarize it.",
    stepTitle: "URL fetch staged",
    request: "an explicit URL fetch request",
    outcome:
      "The official web reader route will collect grounded readable content from the explicit URL and print it into the thread.",
  },
  "search-web": {
    currentPhase: "Searching the web",
    nextStep: "Capture grounded search snippets and summarize them.",
    stepTitle: "Web search staged",
    request: "a web search request",
    outcome: "The official web search route will collect grounded result snippets and print them into the thread.",
  },
  "scan-pdf-directory": {
    currentPhase: "Scanning PDF directory",
    nextStep: "Scan local PDF files for the requested keyword and print matched candidate rows.",
    stepTitle: "PDF directory scan staged",
    request: "a PDF directory keyword scan",
    outcome: "The local shell will scan PDF files directly and print matched candidate rows into the thread.",
  },
  "read-file": {
    currentPhase: "Reading local file",
    nextStep: "Capture the file contents and print the real output back into the thread.",
    stepTitle: "Local read staged",
    request: "a local file read request",
    outcome: "The local shell will read the file directly and print the real contents into the thread.",
  },
};

/**
 * Holds only the actions that need more exact words than the general ones built in
 * localActionActivity.
 */
const approvedActions: Partial<Record<LocalActionType, Pick<ImmediateActionTexts, "request" | "outcome">>> = {
  "resume-school-ranking": {
    request: "a resume school ranking export request",
    outcome:
      "Execution will begin only after harness approval, then the local shell will extract schools, search ranking evidence, and export a verified CSV.",
  },
  "scan-pdf-directory": {
    request: "a PDF directory keyword scan",
    outcome:
      "Execution will begin only after harness approval, and the thread will receive the grounded scan result plus CSV export evidence.",
  },
};

/** Undefined for an action that waits for approval. */
export function immediateActionTexts({ type }: LocalActionIntent, { permissionLevel }: CommandSuggestion) {
  // Only the scan is judged by its permission level. At "safe" it gets "Scanning PDF directory";
  // at another level it gets undefined, and the activity then takes its words from
  // approvedActions. For other types the table alone decides.
  return type === "scan-pdf-directory" && permissionLevel !== "safe" ? undefined : immediateActions[type];
}

/**
 * Gives three entries in fixed order: what was understood, the command, and the run. For
 * "read-file" their states are done, done, running; for "inspect-image" done, running, running;
 * for "move-file" done, running, queued.
 */
export function localActionActivity(intent: LocalActionIntent, suggestion: CommandSuggestion): ActivityEntry[] {
  const { type } = intent;
  const immediate = immediateActionTexts(intent, suggestion);
  const isRead = immediate && type !== "inspect-image";
  // Tries the immediate texts, then the approved ones, then a general wording made from the first
  // part of the type. "move-file" stands in neither table and becomes "a move request".
  const { request, outcome } = immediate ??
    approvedActions[type] ?? {
      request: `a ${type.split("-")[0]} request`,
      outcome: "Execution will begin only after harness approval, and the thread will receive real command output.",
    };
  // Taken once, so that the three entries share a prefix and differ only in the ending 1 to 3.
  const id = `action-${Date.now()}`;
  return [
    {
      id: `${id}-1`,
      title: isRead ? "Interpret local read request" : "Interpret local action request",
      detail: `Parsed ${request} for ${resolveLocalActionTargetLabel(intent)}.`,
      status: "done",
    },
    {
      id: `${id}-2`,
      title: "Stage executable command",
      detail: suggestion.command,
      status: isRead ? "done" : "running",
    },
    {
      id: `${id}-3`,
      title: immediate ? "Execute and print result" : "Await approval and execute",
      detail: outcome,
      status: immediate ? "running" : "queued",
    },
  ];
}

/**
 * Has to stand above stagingSentences, which calls it while the module loads. staged("filesystem
 * move") gives "A real filesystem move action was staged locally" and the rest.
 */
const staged = (action: string) =>
  `A real ${action} action was staged locally instead of trusting provider text output.`;

const stagingSentences: Partial<Record<LocalActionType, string>> = {
  "read-file": staged("filesystem read"),
  "read-web":
    "A real explicit URL fetch action was staged through the official web reader route instead of trusting provider-only web prose.",
  "search-web":
    "A real grounded web search action was staged through the official web search route instead of trusting provider-only web prose.",
  "scan-pdf-directory":
    "A real local PDF directory scan action was staged locally instead of trusting provider-only script prose.",
  "resume-school-ranking":
    "A real local resume school ranking action was staged locally instead of trusting provider-only planning prose.",
  "inspect-image": "A real local image inspection action was staged instead of trusting provider guesses.",
  "move-file": staged("filesystem move"),
  "move-directory": staged("filesystem move"),
  "write-file": staged("local file generation"),
  "write-html": staged("local file generation"),
};

/**
 * A type without a sentence of its own is described as a filesystem copy, so a new action that
 * isn't a copy needs an entry above.
 */
export const stagingSentence = ({ type }: LocalActionIntent): string =>
  stagingSentences[type] ?? staged("filesystem copy");

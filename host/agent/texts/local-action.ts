// What a turn shows when the host itself has staged a local action for the prompt.
import type { PlanPhase } from "../../../shared/agent/execution-outline.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";

/**
 * What the texts need to know of a staged action. The type selects them; the output path counts
 * only for a PDF directory scan.
 */
interface StagedIntent {
  type: string;
  /** Set when a PDF scan is to export a CSV file. */
  outputPath?: string | null;
}

/**
 * The wording for one kind of action, shared by two readers: the prelude takes the mode, the
 * staged line and the next steps, and the plan takes the phases. Keeping them in one record keeps
 * both accounts of the action in step.
 */
interface StagingTexts {
  mode: string;
  staged: string;
  nextSteps: readonly string[];
  /**
   * Exactly four, because the plan gives each position a fixed status. Their order is parse,
   * stage, run, finish.
   */
  phases: readonly [string, string, string, string];
}

/**
 * Serves as the fallback for any type the table doesn't list, so its wording must stay general
 * enough for an unknown file operation that waits for approval.
 */
const fileOperation: StagingTexts = {
  mode: "I have not executed the file operation yet.",
  staged:
    "A real PowerShell action has been staged in the runbook and is now waiting in the harness rail for approval.",
  nextSteps: [
    "1. Approve the staged action from the harness rail.",
    "2. Let the desktop shell execute the command.",
    "3. Read the real stdout/stderr result that comes back into the thread.",
  ],
  phases: ["Parse local file action", "Stage PowerShell command", "Approve and execute", "Verify on-disk result"],
};

/**
 * The spread comes first so that the two texts below replace the general ones; next steps and
 * phases are shared with the file operation, and a change there shows up here too.
 */
const write: StagingTexts = {
  ...fileOperation,
  mode: "I have not executed the local file generation action yet.",
  staged:
    "A real PowerShell write action has been staged in the runbook and is now waiting in the harness rail for approval.",
};

/**
 * Stands outside the table because the type alone doesn't select it: the same scan type without an
 * output path has an entry of its own.
 */
const pdfExport: StagingTexts = {
  mode: "I have not executed the local PDF scan and CSV export action yet.",
  staged:
    "A real PowerShell PDF scan and CSV export action has been staged in the runbook and is now waiting in the harness rail for approval.",
  nextSteps: [
    "1. Approve the staged PDF scan and CSV export action.",
    "2. Let the desktop shell scan the directory and write the CSV report.",
    "3. Read the real stdout result and inspect the exported artifact.",
  ],
  phases: ["Parse PDF scan request", "Stage CSV export command", "Approve and export CSV", "Verify CSV artifact"],
};

/**
 * Looked up by intent type. The texts differ in more than wording: some say that the action waits
 * for approval, others that it is about to run. A new type needs an entry here if the general
 * approval text would be untrue of it.
 */
const textsByType: Readonly<Record<string, StagingTexts>> = {
  "write-file": write,
  "write-html": write,
  "read-file": {
    mode: "I am using a real local read action instead of trusting provider prose.",
    staged: "The desktop shell is about to read the file directly and print the real contents back into the thread.",
    nextSteps: [
      "1. Let the desktop shell execute the local read command.",
      "2. Print the real file contents into the thread.",
      "3. Decide whether you want a follow-up action after reading the file.",
    ],
    phases: ["Parse local read request", "Stage read command", "Execute and print contents", "Choose follow-up action"],
  },
  "read-web": {
    mode: "I am fetching the explicit URL through the grounded official web reader route before trusting any provider summary.",
    staged:
      "The grounded web reader route is about to collect readable content from the explicit URL and print it back into the thread.",
    nextSteps: [
      "1. Let the official web reader route fetch the explicit URL.",
      "2. Print grounded readable web content into the thread.",
      "3. Summarize the fetched result and stage file output if requested.",
    ],
    phases: [
      "Parse explicit URL request",
      "Stage grounded URL fetch",
      "Execute and capture readable content",
      "Summarize or write result",
    ],
  },
  "search-web": {
    mode: "I am running a grounded web search through the official web search route before trusting any provider summary.",
    staged: "The grounded web search route is about to collect search results and print them back into the thread.",
    nextSteps: [
      "1. Let the official web search route run the grounded search.",
      "2. Print grounded search result snippets into the thread.",
      "3. Summarize the search result and stage file output if requested.",
    ],
    phases: [
      "Parse network search request",
      "Stage grounded search command",
      "Execute and capture result snippets",
      "Summarize or write result",
    ],
  },
  "inspect-image": {
    mode: "I am using a real local image inspect action instead of trusting provider guesses.",
    staged: "The desktop shell is about to inspect local image metadata and return grounded output.",
    nextSteps: [
      "1. Let the desktop shell execute the local inspect command.",
      "2. Print grounded metadata into the thread.",
      "3. Continue with OCR or a follow-up action if needed.",
    ],
    phases: [
      "Parse local image request",
      "Stage inspect command",
      "Execute and capture metadata",
      "Return grounded response",
    ],
  },
  "scan-pdf-directory": {
    mode: "I have not executed the local PDF scan action yet.",
    staged:
      "The desktop shell is about to scan the local PDF directory and print grounded candidate rows back into the thread.",
    nextSteps: [
      "1. Let the desktop shell execute the local PDF scan command.",
      "2. Print grounded scan results into the thread.",
      "3. Decide whether you want an exported artifact afterward.",
    ],
    phases: ["Parse PDF scan request", "Stage scan command", "Execute and capture matches", "Choose follow-up action"],
  },
  "resume-school-ranking": {
    mode: "I have not executed the local resume school ranking and CSV export action yet.",
    staged:
      "A real local resume school ranking action has been staged in the runbook and is now waiting in the harness rail for approval.",
    nextSteps: [
      "1. Approve the staged resume school ranking action.",
      "2. Let the desktop shell scan the resume PDFs, enrich schools with ranking evidence, and write the CSV report.",
      "3. Read the real stdout result and inspect the exported artifact.",
    ],
    phases: [
      "Resolve prior resume context",
      "Stage school ranking export",
      "Approve and export CSV",
      "Verify ranking artifact",
    ],
  },
};

/** Intent types whose prelude is left out; a search shows its own progress at once. */
const withoutPrelude = ["search-web"];

/**
 * Picks the texts for both the prelude and the plan, so the two can't disagree. A
 * "scan-pdf-directory" with "/out.csv" gets the export texts; with a null, missing or empty path
 * it gets the table's scan texts. A type such as "move-file", which has no entry, falls back to
 * the file operation.
 */
function textsFor({ type, outputPath }: StagedIntent): StagingTexts {
  return type === "scan-pdf-directory" && outputPath ? pdfExport : (textsByType[type] ?? fileOperation);
}

/** The assistant's text of a turn: the model's answer, or in developer mode the prelude of a staged action. */
export function buildPromptAssistantMessage(turn: {
  /**
   * Left out counts as 0, and then no attachment line is written.
   */
  attachmentCount?: number;
  /**
   * Its content is used only when no action is staged. With a staged action, only the mode
   * matters, which adds a line for the fallback route.
   */
  providerCompletion: Pick<ProviderCompletion, "mode" | "content">;
  localActionIntent: StagedIntent | null;
  developerModeEnabled: boolean;
  /**
   * Null is shown as "Unavailable" in the prelude.
   */
  stagedCommand: string | null;
}): string {
  const { attachmentCount = 0, providerCompletion, localActionIntent: intent } = turn;
  // An answer of nothing but white space becomes the empty string; any other is returned
  // untouched, with its own leading and trailing space.
  if (!intent) return providerCompletion.content.trim() ? providerCompletion.content : "";
  // Once an action is staged, the model's prose is dropped in every case: the result is either
  // empty or the host's prelude.
  if (!turn.developerModeEnabled || withoutPrelude.includes(intent.type)) return "";
  const { mode, staged, nextSteps } = textsFor(intent);
  // Lines that don't apply stay as empty strings and are not filtered out. With no attachments and
  // no fallback, three blank lines therefore separate the heading from the mode text, a spacing of
  // four line breaks that the test relies on.
  return [
    "Execution mode: Local action staging",
    attachmentCount > 0 ? `Referenced attachments: ${attachmentCount}` : "",
    providerCompletion.mode === "fallback" ? "Runtime route: local fallback" : "",
    "",
    mode,
    staged,
    "",
    `Prepared action: ${turn.stagedCommand ?? "Unavailable"}`,
    "",
    "Next step:",
    ...nextSteps,
  ].join("\n");
}

/**
 * Turns the four phase names into the plan shown for a staged action; without an intent the plan
 * is empty.
 */
export function buildSubmitPlanPhases(intent: StagedIntent | null): PlanPhase[] {
  if (!intent) return [];
  const [parse, stage, run, finish] = textsFor(intent).phases;
  // The statuses follow from the position, not from any progress: parsing and staging are behind
  // us once an intent exists, so the third phase is the active one, even while it still waits for
  // approval.
  return [
    { name: parse, status: "done" },
    { name: stage, status: "done" },
    { name: run, status: "active" },
    { name: finish, status: "next" },
  ];
}

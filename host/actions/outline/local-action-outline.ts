/*
 * Turns one local action, given as an intent, into an outline with a mode, an objective, a
 * command, target files and checkpoints. The wording comes from a table keyed by action type, with
 * small builders for texts that several types share. Paths named in the intent come first among
 * the targets, followed by a few files derived from the workspace and the prompt. The one
 * suggested command is built from the same intent.
 */
import type { ExecutionOutline, OutlineTargetFile } from "../../../shared/agent/execution-outline.ts";
import type { LocalActionIntent, LocalActionType } from "../../../shared/agent/local-action-intent.ts";
import type { ProjectSummary, WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import { checkpoints } from "./outline.ts";
import { deriveTargetFiles } from "./target-files.ts";

/**
 * The wording for one action type. The command and the target files depend on the single intent,
 * so buildLocalActionOutlineV2 adds them.
 */
interface ActionTexts {
  mode: "review" | "implement";
  objective(workspace: string): string;
  /**
   * Checkpoint details by title. Object.entries yields these keys in the order written, which
   * therefore is the order of the checkpoints; a title that looked like an integer would jump to
   * the front.
   */
  steps: Record<string, string>;
}

const REVIEW_WEB = "Summarize fetched web results and stage file output if requested.";
const REVIEW_PRINTED = "Continue with printed content.";

/**
 * The three checkpoints of an action that waits for approval. Just the first detail varies, so a
 * change to the other two reaches the write, copy and move actions together.
 */
const approvedSteps = (review: string) => ({
  "Review staged action": review,
  "Approve and execute": "Use approval rail to execute staged action.",
  "Verify result": "Command only reports success when destination exists.",
});

const write: ActionTexts = {
  mode: "implement",
  objective: (workspace) => `Generate and write local file for ${workspace} with approval and verification.`,
  steps: approvedSteps("Confirm target directory and filename before approval."),
};

/**
 * The verb appears in the first checkpoint alone; the objective reads the same for copies and
 * moves.
 */
const transfer = (verb: "copy" | "move"): ActionTexts => ({
  mode: "implement",
  objective: (workspace) => `Execute local filesystem action for ${workspace} with approval and verification.`,
  steps: approvedSteps(`Confirm ${verb} target before approval.`),
});

/**
 * Typing this as a full Record makes the compiler reject a new action type until it has its texts
 * here, so the lookup by intent type needs no fallback.
 */
const textsByType: Record<LocalActionType, ActionTexts> = {
  "read-web": {
    mode: "review",
    objective: (workspace) => `Fetch explicit URL content for ${workspace} and print grounded readable output.`,
    steps: {
      "Inspect source URL": "Confirm the explicit URL before fetching.",
      "Run URL fetch action": "Fetch and print grounded readable web content.",
      "Review output": REVIEW_WEB,
    },
  },
  "search-web": {
    mode: "review",
    objective: (workspace) => `Search the web for ${workspace} and print grounded result snippets.`,
    steps: {
      "Inspect search query": "Confirm the web search query before searching.",
      "Run web search action": "Search and print grounded web result snippets.",
      "Review output": REVIEW_WEB,
    },
  },
  "scan-pdf-directory": {
    mode: "review",
    objective: (workspace) => `Scan local PDF files for ${workspace} and print grounded candidate matches.`,
    steps: {
      "Inspect PDF directory path": "Confirm the local PDF directory and keyword before scanning.",
      "Run PDF directory scan": "Scan local PDF files and print matched candidate rows.",
      "Review output": REVIEW_PRINTED,
    },
  },
  "read-file": {
    mode: "review",
    objective: (workspace) => `Read local file for ${workspace} and print contents.`,
    steps: {
      "Inspect source file path": "Confirm file path before read.",
      "Run read action": "Read and print current on-disk file contents.",
      "Review output": REVIEW_PRINTED,
    },
  },
  "inspect-image": {
    mode: "review",
    objective: (workspace) => `Inspect local image metadata for ${workspace} and return grounded results.`,
    steps: {
      "Inspect source image path": "Confirm image path before inspect.",
      "Run image inspect action": "Inspect and print current on-disk image metadata.",
      "Review output": "Continue with grounded metadata response.",
    },
  },
  "resume-school-ranking": {
    mode: "implement",
    objective: (workspace) =>
      `Scan resume PDFs for ${workspace}, enrich school rankings, and export a grounded CSV artifact.`,
    steps: {
      "Resolve prior resume dataset": "Confirm the resume directory and output CSV target before approval.",
      "Approve and execute ranking export": "Run the local resume school ranking action through the approval rail.",
      "Verify ranking artifact": "Only mark completion when the CSV exists and the command reports grounded evidence.",
    },
  },
  "write-file": write,
  "write-html": write,
  "copy-file": transfer("copy"),
  "copy-directory": transfer("copy"),
  "move-file": transfer("move"),
  "move-directory": transfer("move"),
};

export function buildLocalActionOutlineV2(
  project: ProjectSummary,
  context: WorkspaceContext,
  prompt: string,
  intent: LocalActionIntent,
): ExecutionOutline {
  // The objective function is called detached from its table entry, so an entry must not use
  // "this" in it.
  const { mode, objective, steps } = textsByType[intent.type];
  // An empty project name reads as "current workspace". With at most two named and two derived
  // targets, the list holds no more than four.
  return {
    mode,
    objective: objective(project.name || "current workspace"),
    suggestedCommands: [buildLocalActionCommand(intent)],
    targetFiles: [...namedTargets(intent), ...deriveTargetFiles(context, prompt).slice(0, 2)],
    checkpoints: checkpoints(steps),
  };
}

/**
 * Takes the targets from the intent alone, without looking at the disk. Missing or empty paths add
 * nothing, so the result may be empty.
 */
function namedTargets({ type, sourcePath, destinationDirectory }: LocalActionIntent): OutlineTargetFile[] {
  const targets: OutlineTargetFile[] = [];
  if (sourcePath) {
    // The type decides the noun: a "copy-directory" intent gives "Source folder referenced by
    // task.", an "inspect-image" intent gives "Source image referenced by task."
    const isFolder = type === "move-directory" || type === "copy-directory";
    const source = type === "inspect-image" ? "image" : isFolder ? "folder" : "file";
    targets.push({ path: sourcePath, reason: `Source ${source} referenced by task.`, category: "primary" });
  }
  if (destinationDirectory) {
    targets.push({ path: destinationDirectory, reason: "Destination folder referenced by task.", category: "related" });
  }
  return targets;
}

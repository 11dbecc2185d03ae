/*
 * Supplies the short list of named phases that shows how far a task has come. Before any command
 * the wording follows the prompt; after a command it follows the kind of command and how it ended.
 * A generated file that is run once has its own set. In all cases the order of the object keys
 * becomes the order of the phases.
 */
import type { PlanPhase } from "../../../shared/agent/execution-outline.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";

/** Phases from their statuses by name. */
export const phases = (statuses: Record<string, PlanPhase["status"]>): PlanPhase[] =>
  Object.entries(statuses).map(([name, status]) => ({ name, status }));

/**
 * The four names must differ, since they become keys of one object and an equal name would
 * overwrite the earlier status.
 */
const fresh = (done: string, active: string, next: string, planned: string) =>
  phases({ [done]: "done", [active]: "active", [next]: "next", [planned]: "planned" });

/**
 * The first matching test wins: "commit the api change" fits both the first and the third, and
 * gets the backend phases.
 */
export function derivePlanPhases(prompt: string): PlanPhase[] {
  if (/backend|api|host/i.test(prompt)) {
    return fresh(
      "Inspect local request shape",
      "Wire backend orchestration",
      "Persist thread state",
      "Verify Windows packaging",
    );
  }
  if (/ui|window|layout/i.test(prompt)) {
    return fresh(
      "Refine workbench layout",
      "Connect shell interactions",
      "Polish session sidebar",
      "Review packaged app",
    );
  }
  if (/git|commit|diff/i.test(prompt)) {
    return fresh("Capture repo context", "Stage review workflow", "Prepare commit helper", "Validate output trail");
  }
  return fresh("Capture task intent", "Draft plan and scope", "Prepare execution path", "Review and iterate");
}

export function derivePlanPhasesAfterCommand(
  { status }: Pick<ExecutionRecord, "status">,
  readActionCommand: boolean,
): PlanPhase[] {
  // A read action gets the same phases however it ended, as the status is not looked at on this
  // path.
  if (readActionCommand) {
    return phases({
      "Interpret grounded fetch/read request": "done",
      "Execute grounded read route": "done",
      "Print grounded result into thread": "done",
      "Choose follow-up action": "next",
    });
  }
  const executed = { "Select command from runbook": "done", "Execute inside workspace": "done" } as const;
  // Failures, timeouts and other statuses besides "completed" share the recovery phases.
  return status === "completed"
    ? phases({ ...executed, "Run verification loop": "active", "Choose next task step": "next" })
    : phases({ ...executed, "Inspect failure and recover": "active", "Retry the loop safely": "next" });
}

/** The phases of the one-time run of a generated file. */
export function buildGeneratedArtifactRunPlanPhases(status: "staged" | ExecutionRecord["status"]): PlanPhase[] {
  // The const assertion keeps "done" a literal type; as a plain string it would not fit a phase
  // status.
  const written = { "Write generated file": "done", "Detect runnable artifact": "done" } as const;
  if (status === "staged")
    return phases({ ...written, "Approve one-time run": "active", "Capture run output": "next" });
  return status === "completed"
    ? phases({ ...written, "Run generated file": "done", "Capture run output": "done" })
    : phases({ ...written, "Run generated file": "active", "Inspect failure output": "next" });
}

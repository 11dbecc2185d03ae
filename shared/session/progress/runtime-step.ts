import { z } from "zod";
import { agentRoles } from "./step-rules.ts";

/** One step of a session's runtime timeline; a later step with the same id takes its place. */
export const TaskRuntimeStep = z.object({
  id: z.string().min(1),
  title: z.string(),
  detail: z.string(),
  /** Local hour and minute. */
  timestampLabel: z.string(),
  kind: z.enum(["runtime", "provider", "command", "verification", "approval", "recovery"]),
  status: z.enum(["pending", "active", "done", "failed"]),
  agentRole: z.enum(agentRoles).optional(),
  /** The user turn the step belongs to. */
  turnMessageId: z.string().nullish(),
  /** The group of steps shown together. */
  groupId: z.string().nullish(),
  /** The execution records of the step. */
  commandExecutionIds: z.array(z.string().min(1)).optional(),
});
export type TaskRuntimeStep = z.infer<typeof TaskRuntimeStep>;

/** Begins the id of a step that is pending while a page in the browser waits for the user's consent. */
export const BROWSER_CONSENT_STEP = "browser-consent-";

/** Begins the id of a step that is pending while a failed request to the model waits to be made again. */
export const MODEL_RETRY_STEP = "model-retry-";

export const isTaskRuntimeStep = (value: unknown): value is TaskRuntimeStep => TaskRuntimeStep.safeParse(value).success;

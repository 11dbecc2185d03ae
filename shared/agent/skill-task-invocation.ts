import { z } from "zod";
import { nonEmptyText, timestamp } from "../schemas.ts";

/** One skill run of one turn; a turn has at most one. */
export const SkillTaskInvocation = z.object({
  skillId: nonEmptyText,
  title: nonEmptyText,
  operationId: nonEmptyText,
  submissionId: nonEmptyText,
  turnMessageId: nonEmptyText,
  /** What the user asked for, as the thread shows it. */
  goal: z.string(),
  status: z.enum(["running", "succeeded", "partial", "failed", "cancelled"]),
  createdAt: timestamp,
});
export type SkillTaskInvocation = z.infer<typeof SkillTaskInvocation>;

export const isSkillTaskInvocation = (value: unknown): value is SkillTaskInvocation =>
  SkillTaskInvocation.safeParse(value).success;

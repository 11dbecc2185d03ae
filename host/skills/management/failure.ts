import { randomUUID } from "node:crypto";
import { isLockRefusal } from "../library/library-lock.ts";
import { SkillTransactionError } from "../library/transaction.ts";

/** What a receipt says of an error. A busy lock is thrown again instead, so that the same request can be repeated. */
export function describeFailure(error: unknown, stageOutsideTransaction: string) {
  if (isLockRefusal(error)) throw error;
  const code = /^SKILL_[A-Z_]+(?=$|: )/.exec(error instanceof Error ? error.message : "")?.[0];
  const transaction = error instanceof SkillTransactionError ? error : null;
  return {
    operationId: transaction?.skillOperationId ?? randomUUID(),
    status: code === "SKILL_CANCELLED" ? ("cancelled" as const) : ("failed" as const),
    stage: transaction?.skillStage ?? stageOutsideTransaction,
    error: code ?? "SKILL_OPERATION_FAILED",
  };
}

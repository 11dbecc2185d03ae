import { type ExecutionRecord, MAX_EXECUTION_RECORDS } from "../../../shared/agent/execution-record.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Puts a record first in the history of the session in whose context this runs. */
export function addToExecutionHistory(host: CorvantaBackendHost, record: ExecutionRecord): void {
  host.executionHistory = [record, ...host.executionHistory].slice(0, MAX_EXECUTION_RECORDS);
}

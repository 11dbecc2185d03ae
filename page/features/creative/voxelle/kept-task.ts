// The task whose model isn't downloaded yet. The service goes on with it and keeps the model, whatever becomes of the window.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, removeStoredValue, writeStoredJson } from "../../../controls/stored-value.ts";

const KEY = "corvanta.voxelle-task";

export interface KeptTask {
  id: string;
  /** Of the model. */
  fileName: string;
}

export const keepTask = (task: KeptTask): unknown => writeStoredJson(KEY, task);
export const forgetTask = (): void => removeStoredValue(KEY);

export function keptTask(): KeptTask | undefined {
  const task = readStoredJson(KEY);
  return isRecord(task) && isText(task.id) && isText(task.fileName)
    ? { id: task.id, fileName: task.fileName }
    : undefined;
}

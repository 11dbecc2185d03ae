// What the phone agent finds in the shell: the place of its live picture, and the way from a turn to the phone.

import { phonePreviewMembers } from "../../bridge/channels/phone-agent.ts";
import type { Bounds } from "../../desktop/desktop-runtime.ts";
import { isRecord } from "../../shared/rules.ts";
import type { RequestDoor } from "../core/request-door.ts";

/** Where the page leaves room for the phone's live picture, as it last said. */
export interface PhonePreview {
  bounds?: Bounds;
}

export function answerPhonePreviewRequests(door: RequestDoor, preview: PhonePreview): void {
  door.answer(phonePreviewMembers, {
    phoneAgentSetPreviewBounds(bounds) {
      preview.bounds = checkedBounds(bounds);
      throw new Error("The phone agent is not built yet.");
    },
  });
}

function checkedBounds(value: unknown): Bounds {
  const { x, y, width, height } = (isRecord(value) ? value : {}) as Partial<Bounds>;
  if (![x, y, width, height].every(Number.isFinite)) throw new Error("Invalid Phone-Agent preview bounds");
  return { x, y, width, height } as Bounds;
}

/** The phone that a task was begun on. */
export interface PhoneTarget {
  deviceId: string;
  serial: string;
  taskId: string;
}

export interface PhoneActionServices<Action, Result> {
  selectedDeviceId(): string | undefined;
  /** Aborts when the phone task in progress is ended. */
  runningTaskSignal(): AbortSignal | undefined;
  executeAction(action: Action, serial: string, signal: AbortSignal | undefined, taskId: string): Promise<Result>;
}

/** Lets agent turns act on the phone, until the turn or the phone's task is ended. */
export function createPhoneAgentExecute<Action, Result>(services: PhoneActionServices<Action, Result>) {
  return async function phoneAgentExecute(action: Action, target: PhoneTarget, taskSignal?: AbortSignal) {
    if (services.selectedDeviceId() !== target.deviceId) throw new Error("任务目标设备已变化。");
    const signals = [taskSignal, services.runningTaskSignal()].filter((signal) => signal !== undefined);
    const signal = signals.length > 1 ? AbortSignal.any(signals) : signals[0];
    return services.executeAction(action, target.serial, signal, target.taskId);
  };
}

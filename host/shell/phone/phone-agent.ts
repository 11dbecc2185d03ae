// What the phone agent finds in the shell: its part of the bridge, and the way from a turn to the phone.

import { phoneAgentCloudMembers, phoneAgentMembers } from "../../../bridge/channels/phone-agent.ts";
import type { Bounds } from "../../../desktop/desktop-runtime.ts";
import type { PhoneTarget } from "../../../shared/phone-agent.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { isRecord } from "../../../shared/rules.ts";
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { refuseNotIncluded } from "../../core/not-included.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { PhoneAgentRuntime } from "./phone-runtime.ts";

export function answerPhoneRequests(door: RequestDoor, phone: PhoneAgentRuntime, language: () => Language): void {
  door.answer(phoneAgentMembers, {
    ...refuseNotIncluded(phoneAgentMembers, PLUGIN_IDS.phoneAgent, language),
    phoneAgentGetState: phone.getState,
    phoneAgentSetPreviewBounds(bounds) {
      checkBounds(bounds);
      return phone.getState();
    },
  });
  door.answer(phoneAgentCloudMembers, refuseNotIncluded(phoneAgentCloudMembers, PLUGIN_IDS.phoneAgent, language));
}

function checkBounds(value: unknown): void {
  const { x, y, width, height } = (isRecord(value) ? value : {}) as Partial<Bounds>;
  if (![x, y, width, height].every(Number.isFinite)) throw new Error("Invalid Phone-Agent preview bounds");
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

/*
 * Checks the phone's part of the bridge through a real request door with a runtime that has no
 * phone, then the execute function with fake services. Requests for the state are answered,
 * malformed bounds are refused, and whatever would need a phone is reported as not included.
 */
import { expect, test, vi } from "vitest";
import { phoneAgentCloudMembers, phoneAgentMembers } from "../../../bridge/channels/phone-agent.ts";
import { createRequestChannels } from "../../../desktop/checkout/pages/request-channels.ts";
import { createRequestDoor } from "../requests/register.ts";
import { answerPhoneRequests, createPhoneAgentExecute } from "./phone-agent.ts";
import { PhoneAgentRuntime } from "./phone-runtime.ts";

const page = { windowId: 1, isTopFrame: true, address: "corvanta-app://page/index.html" };
const bounds = { x: -4, y: 0, width: 300, height: 600 };
/**
 * Successful answers arrive under `value` and thrown errors as text under `failure`, so these are
 * whole replies, not bare results.
 */
const disconnected = { value: { status: "disconnected" } };
const invalid = { failure: "Error: Invalid Phone-Agent preview bounds" };
const notIncluded = { failure: "Error: This version doesn't include operating a phone." };

// Valid bounds get the state as their answer, while a missing height, an infinite `x` and null
// fail the check for finite numbers. The last row belongs to the second group of members, which is
// answered separately.
test.each([
  [phoneAgentMembers.phoneAgentGetState, undefined, disconnected],
  [phoneAgentMembers.phoneAgentSetPreviewBounds, bounds, disconnected],
  [phoneAgentMembers.phoneAgentSetPreviewBounds, { ...bounds, height: undefined }, invalid],
  [phoneAgentMembers.phoneAgentSetPreviewBounds, { ...bounds, x: Number.POSITIVE_INFINITY }, invalid],
  [phoneAgentMembers.phoneAgentSetPreviewBounds, null, invalid],
  [phoneAgentMembers.phoneAgentSubmitTask, { sessionId: "a", prompt: "Call home" }, notIncluded],
  [phoneAgentCloudMembers.phoneAgentRedeemCode, "123", notIncluded],
])("without a phone, %j with %j is answered truly", async ({ channel }, asked, expected) => {
  const { channels, answer } = createRequestChannels();
  const door = createRequestDoor(channels, () => true);
  // The language is fixed because the refusal text expected above is the English one.
  answerPhoneRequests(door, new PhoneAgentRuntime(), () => "en-US");
  expect(await answer(page, channel, [asked])).toEqual(expected);
});

test("an action goes to the phone that its task began on, and ends with the turn or with the phone's task", async () => {
  const turn = new AbortController();
  const phoneTask = new AbortController();
  // Returns its signal so that the joined one can be examined.
  const executeAction = vi.fn(async (_action: string, _serial: string, signal?: AbortSignal) => signal);
  const execute = createPhoneAgentExecute({
    selectedDeviceId: () => "phone-1",
    runningTaskSignal: () => phoneTask.signal,
    executeAction,
  });
  const target = { deviceId: "phone-1", serial: "serial-1", taskId: "task-1" };
  const signal = await execute("tap", target, turn.signal);
  expect(executeAction).toHaveBeenCalledWith("tap", "serial-1", signal, "task-1");
  phoneTask.abort();
  expect([signal?.aborted, turn.signal.aborted]).toEqual([true, false]);
  // The selected phone is still `phone-1`, so a target on `phone-2` is refused before the action
  // runs.
  await expect(execute("tap", { ...target, deviceId: "phone-2" })).rejects.toThrow("任务目标设备已变化。");
});

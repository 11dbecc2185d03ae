/*
 * Sends preview bounds through a real request door on in-memory channels, then runs
 * `createPhoneAgentExecute` with fake services. The first test covers what is stored, the second
 * the choice of phone and the joined abort signals.
 */
import { expect, test, vi } from "vitest";
import { createRequestChannels } from "../../desktop/checkout/pages/request-channels.ts";
import { answerPhonePreviewRequests, createPhoneAgentExecute, type PhonePreview } from "./phone-agent.ts";
import { createRequestDoor } from "./requests/register.ts";

const page = { windowId: 1, isTopFrame: true, address: "corvanta-app://page/index.html" };
/**
 * The negative `x` is deliberate: bounds need only be finite numbers, not positive ones.
 */
const bounds = { x: -4, y: 0, width: 300, height: 600 };

// Each row holds the bounds sent, the bounds stored and the error expected. Good bounds fail too,
// because the handler stores them before it throws.
test.each([
  [bounds, bounds, "The phone agent is not built yet."],
  [{ ...bounds, height: undefined }, undefined, "Invalid Phone-Agent preview bounds"],
  [{ ...bounds, x: Number.POSITIVE_INFINITY }, undefined, "Invalid Phone-Agent preview bounds"],
  [null, undefined, "Invalid Phone-Agent preview bounds"],
])("of the preview bounds %j, %j are kept", async (asked, kept, message) => {
  const { channels, answer } = createRequestChannels();
  const preview: PhonePreview = {};
  answerPhonePreviewRequests(
    createRequestDoor(channels, () => true),
    preview,
  );
  const answered = await answer(page, "phone-agent:set-preview-bounds", [asked]);
  expect(answered).toEqual({ failure: `Error: ${message}` });
  expect(preview.bounds).toEqual(kept);
});

test("an action goes to the phone that its task began on, and ends with the turn or with the phone's task", async () => {
  const turn = new AbortController();
  const phoneTask = new AbortController();
  // Handing back the signal it received lets the test look at the joined one.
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
  // The abort reaches the joined signal but doesn't travel back to the turn's own.
  expect([signal?.aborted, turn.signal.aborted]).toEqual([true, false]);
  await expect(execute("tap", { ...target, deviceId: "phone-2" })).rejects.toThrow("任务目标设备已变化。");
});

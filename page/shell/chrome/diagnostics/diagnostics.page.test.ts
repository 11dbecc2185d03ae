/*
 * Checks the log switches and recovery actions through their handlers and the state that they
 * leave behind, without drawing the settings section itself. The fake bridge stores the evaluation
 * log's switch but refuses the backend log's, so both outcomes of saving are covered.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { DiagnosticsSnapshot, RecoveryResult } from "../../../../shared/session/bootstrap-data.ts";
import { bootstrapData, openPage, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { handleEvaluationLogRecordingToggle, handleTaskLogRecordingToggle, logSwitch } from "./log-recording.ts";
import { handleRecoveryAction, recoveryStatus } from "./recovery.ts";

/**
 * Holds just the log locations. `requested` is the stored choice that `logSwitch` reads;
 * `recording` stays false throughout.
 */
const snapshot = (requested: boolean): DiagnosticsSnapshot =>
  ({
    logLocations: [
      { id: "backend", path: "", recording: false, requested },
      { id: "evaluation", path: "", recording: false, requested },
    ],
  }) as Partial<DiagnosticsSnapshot> as DiagnosticsSnapshot;

const setEvaluationLogRecording = vi.fn(async (on: boolean) => snapshot(on));

beforeEach(() => {
  setEvaluationLogRecording.mockClear();
  openPage({ setEvaluationLogRecording, setTaskLogRecording: () => Promise.reject(new Error("disk full")) });
  state.diagnostics = snapshot(false);
});

test("the evaluation log is switched on only after the user has confirmed it", async () => {
  // Enter alone gives the harmless answer, and Tab is needed to reach the one that turns the log
  // on. The confirmed round comes last, as the state isn't reset between rounds.
  for (const [answer, isOn] of [
    ["{Escape}", false],
    ["{Enter}", false],
    ["{Tab}{Enter}", true],
  ] as const) {
    const change = handleEvaluationLogRecordingToggle(true);
    await userEvent.keyboard(answer);
    await change;
    expect(logSwitch("evaluation").on).toBe(isOn);
  }
  // The two declined rounds never reached the host.
  expect(setEvaluationLogRecording).toHaveBeenCalledOnce();
});

test("a switch that couldn't be saved says so and shows what is stored", async () => {
  const change = handleTaskLogRecordingToggle(true);
  // Read before the await: the switch is disabled as soon as the handler is called.
  expect(logSwitch("backend").disabled).toBe(true);
  await change;
  expect(logSwitch("backend")).toEqual({ on: false, disabled: false, hint: "保存诊断开关失败，请重试。" });
});

test("a recovery action leaves the user where he is, unless he asked for a fresh thread", async () => {
  for (const [action, viewed] of [
    ["refresh-workspace", "viewed"],
    ["reset-thread", "fresh"],
  ] as const) {
    openPage({
      // Answers with the thread that is asked for, or with "fresh" if none is, so the id in the
      // state tells whether the viewed thread was kept.
      getBootstrapData: async (id) => bootstrapData({ starterSession: storedSession(id ?? "fresh") }),
      runRecoveryAction: async () => ({ message: "Done.", diagnostics: snapshot(false) }) as RecoveryResult,
      getRecentLogs: async () => "",
    });
    state.session = storedSession("viewed");
    await handleRecoveryAction(action);
    expect(state.session?.id).toBe(viewed);
    expect(recoveryStatus()).toBe("Done.");
  }
});

/*
 * Sends jobs through a test host and checks what their threads show: title, running flag, summary,
 * messages and links. The tests call the start and update operations directly, without a
 * generator, so they can send statuses late, twice or for an unknown job. Saving is tested by
 * opening the same folder with a second host.
 */
import { expect, test, vi } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";

const request = { jobId: "job", stack: "html_css", inputMode: "text", inputCount: 0 };
/**
 * A live status that the tests spread and change; `as const` keeps `phase` a literal instead of a
 * plain string.
 */
const running = { jobId: "job", phase: "running", progress: 0.5 } as const;

test("a job is a thread that runs until its end, and that nothing late can open again", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder);
  const cancel = vi.fn();
  // Fifty characters, so that the expected title shows the cut at 36.
  const id = host.startImageToUiTask({ ...request, prompt: "一".repeat(50) }, cancel);
  // A function, so that each expectation reads the list as it is at that moment.
  const row = () => host.getBootstrapData().recentSessions.find((session) => session.id === id)!;
  expect([row().title, row().isRunning]).toEqual([`UI · ${"一".repeat(36)}`, true]);
  // Pausing the thread calls the job's cancel function but doesn't end the thread: the next status
  // still changes its summary.
  await host.pauseSession(id);
  expect(cancel).toHaveBeenCalledOnce();

  host.updateImageToUiTask({ ...running, stage: "code_generation" });
  expect(host.sessions.get(id)!.summary).toBe("正在编写界面代码…");
  host.updateImageToUiTask({ ...running, phase: "succeeded" }, "/page/index.html");
  // A live status after the end has to be ignored; the expectations below still find the thread
  // completed.
  host.updateImageToUiTask(running);
  const { messages, runtimeSummary } = host.sessions.get(id)!;
  expect(runtimeSummary).toMatchObject({ state: "completed", currentPhase: "Tessarin 已完成" });
  // The arrays must agree in length as well, so this also shows that no link to a log follows the
  // file.
  expect(messages.at(-1)!.blocks).toMatchObject([{ kind: "runtime" }, { kind: "file", path: "/page/index.html" }]);
  // Two messages remain, the order and one report, because each status rewrites the report in
  // place.
  expect([messages.length, row().isRunning]).toEqual([2, false]);
  // The update merely schedules the saving, so the test waits before a second host reads the
  // folder.
  await host.saved();
  expect(createTestHost(folder).sessions.get(id)).toMatchObject({
    summary: "UI 项目已保存，可回到 Tessarin 继续预览和修订。",
  });
});

test("a failure is told in a sentence, and a job without a thread changes nothing", () => {
  const host = createTestHost();
  // A prompt of blanks leaves nothing for the title, so the catalogue's default name is expected.
  const id = host.startImageToUiTask({ ...request, prompt: " " }, () => {});
  const failed = { ...running, phase: "failed", errorCode: "provider_blocked" } as const;
  host.updateImageToUiTask(failed);
  const { title, runtimeSummary } = host.sessions.get(id)!;
  expect([title, runtimeSummary.blockingReason]).toEqual([
    "UI · 项目生成",
    "模型服务拦截了本次生成，请调整输入内容后再试。",
  ]);
  host.updateImageToUiTask({ ...failed, jobId: "another" });
  expect(host.sessions.size).toBe(1);
  // An ended thread still accepts another final status. With 1 of 2 variants done and an error
  // code, the success is told as a partial one.
  host.updateImageToUiTask({ ...failed, phase: "succeeded", requestedVariants: 2, completedVariants: 1 });
  expect([...host.sessions.values()][0]!.summary).toBe(
    "已完成 1/2 个界面结果。模型服务拦截了本次生成，请调整输入内容后再试。",
  );
});

test("an English window's job leaves no Chinese in its thread", () => {
  const host = createTestHost();
  host.preferences = { ...host.preferences, language: "en-US" };
  const id = host.startImageToUiTask({ ...request, prompt: " " }, () => {});
  const told = [JSON.stringify(host.sessions.get(id))];
  // Covers a named stage and three ends. Each end is accepted after the one before, because only
  // live statuses are dropped.
  const ends = [{ stage: "saving" }, { phase: "succeeded" }, { phase: "cancelled" }, { phase: "failed" }] as const;
  for (const change of ends) {
    host.updateImageToUiTask({ ...running, ...change }, "/page/index.html");
    told.push(JSON.stringify(host.sessions.get(id)));
  }
  // Searches the whole stored thread, including labels, steps and the state right after the start.
  expect(told.join()).not.toMatch(/\p{Script=Han}/u);
});

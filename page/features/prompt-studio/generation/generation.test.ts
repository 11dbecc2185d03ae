/*
 * Drives generation runs from the press to the settled tasks, with the host and the user's consent
 * both played by the test. openStudio collects what a run asks for as unanswered promises; order
 * presses, consents and hands back the pending host call. A test then reports or answers and
 * awaits the run, which can't settle before that answer, so awaiting it earlier would hang. What
 * the button offers next is read through generateAction from the same studio. The last two tests
 * check the wording of failures and settled batches alone.
 */
import { expect, test, vi } from "vitest";
import { openBilling } from "../../../../shared/account/media-billing.ts";
import { FAILURE_ADVICE } from "../../../../shared/media/failure-words.ts";
import {
  CHARGED_WITHOUT_IMAGE,
  type ImageBatchResponse,
  NOT_CHARGED_AGAIN,
  type PromptCorvantaImageProgress,
  type PromptCorvantaImageRequest,
} from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { GenerationConfirmationSummary } from "../billing/confirm-generation.ts";
import { whilePreparingReferences } from "../references/add-references.ts";
import { createReferenceImage } from "../references/reference-image.ts";
import { fetchPicture } from "../results/fetch-picture.ts";
import { createImageResultsState } from "../results/results-state.ts";
import { ensurePromptCorvantaImageAiCollaboration } from "../revision/image-context.ts";
import { createTestImageStudio } from "../revision/image-studio.fixture.ts";
import { updateTask } from "../studio/image-studio.ts";
import { updatePromptCorvantaTaskPrompt } from "../tasks/edit-tasks.ts";
import type { ImageResultItem, ImageTask } from "../tasks/image-task.ts";
import { createImageTasksState } from "../tasks/tasks-state.ts";
import { promptCorvantaSettledStatusText } from "./batch-outcome.ts";
import { promptCorvantaFailureText } from "./failure-text.ts";
import { generateAction } from "./generate-button.ts";
import { runPromptCorvantaGeneration } from "./run-batch.ts";

const { submissionUncertain } = PROMPT_CORVANTA_IMAGE_FEEDBACK;
const billed = { model: "gpt-image-2-c", billingMode: "velmora", billingVersion: 1 } as const;

/** A studio whose host answers when the test says so. */
function openStudio(tasks: Partial<ImageTask>[]) {
  const orders: {
    request: PromptCorvantaImageRequest;
    report(items: Partial<ImageResultItem>[]): void;
    answer: PromiseWithResolvers<ImageBatchResponse>;
  }[] = [];
  const confirmations: { summary: GenerationConfirmationSummary; answer: PromiseWithResolvers<boolean> }[] = [];
  const studio = createTestImageStudio(
    tasks.map((task) => ({ ...billed, ...task })),
    {
      api: {
        runPromptCorvantaImageGen(request, onProgress) {
          const answer = Promise.withResolvers<ImageBatchResponse>();
          const report = (items: Partial<ImageResultItem>[]) =>
            onProgress?.({ batchId: request.batchId, items } as PromptCorvantaImageProgress);
          orders.push({ request, report, answer });
          return answer.promise;
        },
      },
    },
  );
  Object.assign(studio, createImageTasksState(), createImageResultsState());
  studio.page.whileShown = () => new AbortController().signal;
  Object.assign(studio.options, {
    onResultViewed() {},
    onGenerationComplete: async () => {},
    confirmGeneration(summary: GenerationConfirmationSummary) {
      const answer = Promise.withResolvers<boolean>();
      confirmations.push({ summary, answer });
      return answer.promise;
    },
  });
  // A function, because updates replace panelState: a list taken here would still show the tasks
  // as they were at the start.
  return { studio, orders, confirmations, tasks: () => studio.panelState.creator.tasks };
}

/**
 * Takes the confirmation out of the list, so the next call waits for a new one, and an empty list
 * later proves that nobody was asked again.
 */
async function nextConfirmation({ confirmations }: ReturnType<typeof openStudio>) {
  await vi.waitFor(() => expect(confirmations).not.toEqual([]));
  return confirmations.shift()!;
}

/**
 * Hands the run back inside an object: returned bare, the async function would wait for it, and it
 * can't end before the test has answered the order. The count is taken before the press, so a
 * second order in the same studio waits for the list to grow from 1 to 2 instead of picking up the
 * first.
 */
async function order(opened: ReturnType<typeof openStudio>) {
  const count = opened.orders.length;
  const running = runPromptCorvantaGeneration(opened.studio);
  (await nextConfirmation(opened)).answer.resolve(true);
  await vi.waitFor(() => expect(opened.orders).toHaveLength(count + 1));
  return { running, ...opened.orders.at(-1)! };
}

/**
 * Names no batch, so the run fails all its tasks with the one error derived from this answer.
 */
const refusedAnswer = (stderr: string) =>
  ({ executionHistory: [{ status: "failed", executionId: "e", label: "", stderr, summary: "" }] }) as never;

test("the confirmed prompts are ordered once, and each picture finds its task", async () => {
  const opened = openStudio([
    { id: "a", prompt: " one " },
    { id: "b", prompt: "two" },
    { id: "c", prompt: "three" },
    {},
  ]);
  const { running, request, report, answer } = await order(opened);
  expect(request.tasks!.map(({ taskId, prompt }) => [taskId, prompt])).toEqual([
    ["a", "one"],
    ["b", "two"],
    ["c", "three"],
  ]);
  // Two are drawn at once, so indexes 0 and 1 start as generating and index 2 as queued. The task
  // without a prompt isn't part of the batch and stays a draft.
  expect(opened.tasks().map(({ status }) => status)).toEqual(["generating", "generating", "queued", "draft"]);
  // What is left is the empty draft, so the button is disabled and this press returns before it
  // asks for a confirmation.
  await runPromptCorvantaGeneration(opened.studio);
  expect(opened.confirmations).toEqual([]);

  // The thread of "b" was deleted meanwhile: its place in the list is no sign that the next picture is its own.
  const items = [
    { id: "a", path: "/a.png", status: "completed" },
    { id: "c", path: "/c.png", status: "generating" },
  ] as const;
  report([...items]);
  expect(opened.tasks().map(({ result }) => result?.path)).toEqual(["/a.png", undefined, "/c.png", undefined]);

  const batch = items.map((item) => ({ ...item, status: "completed" as const }));
  answer.resolve({ promptCorvantaBatch: { batchId: request.batchId!, items: batch } } as never);
  await running;
  // The finished tasks have left the list. "b" is absent from the final answer and fails with the
  // advice for a deleted thread; the draft was never ordered.
  expect(opened.tasks().map(({ status, errorMessage }) => [status, errorMessage])).toEqual([
    ["failed", FAILURE_ADVICE.velmora_session_deleted],
    ["draft", null],
  ]);
  expect(opened.studio.panelState.creator).toMatchObject({ isGenerating: false, activeBatchId: null });
});

test("a failed task is sent again under a new id if its old one has ordered something", async () => {
  const opened = openStudio([
    { id: "ordered", prompt: "one" },
    { id: "refused", prompt: "two" },
    { id: "uncertain", prompt: "three" },
  ]);
  const { studio } = opened;
  // Set under the old id, so the constraints have to follow the task to its new one; the second
  // order checks that they do.
  ensurePromptCorvantaImageAiCollaboration(studio, opened.tasks()[0]!).setConstraints(["保持主体不变"]);
  const { running, request, answer } = await order(opened);
  const failed = (id: string, error: string, billing = true) => ({
    id,
    path: "",
    status: "failed" as const,
    error,
    promptCorvanta: billing ? { billing: openBilling("unknown") } : {},
  });
  // The first and third carry a billing record; the second has none, so it can be sent again under
  // its own id. The third stays locked by its message.
  const items = [
    failed("ordered", "频率过高"),
    failed("refused", "余额不足", false),
    failed("uncertain", submissionUncertain),
  ];
  answer.resolve({ promptCorvantaBatch: { batchId: request.batchId!, items } } as never);
  await running;

  const [first, second, third] = opened.tasks();
  expect([second?.id, third?.id]).toEqual(["refused", "uncertain"]);
  expect(first?.id).toMatch(/^image-/);
  const again = await order(opened);
  // toMatchObject also compares the length of arrays, so this proves that the uncertain task is
  // left out.
  expect(again.request.tasks).toMatchObject([
    { taskId: first?.id, preservedConstraints: ["保持主体不变"] },
    { taskId: "refused" },
  ]);
});

test("a paid picture that didn't arrive isn't ordered by the next press, and is fetched where it is missing", async () => {
  const opened = openStudio([{ id: "a", prompt: "one" }]);
  const { studio } = opened;
  const { running, request, answer } = await order(opened);
  const batchId = request.batchId!;
  const missing = {
    ...{ id: "a", path: "", status: "failed" as const, error: `${CHARGED_WITHOUT_IMAGE}。${NOT_CHARGED_AGAIN}` },
    promptCorvanta: { batchId, billing: openBilling("unknown") },
  };
  answer.resolve({ promptCorvantaBatch: { batchId, items: [missing] } } as never);
  await running;
  expect(generateAction(studio).tasks).toEqual([]);

  const { error: _, ...fetched } = { ...missing, path: "/a.png", status: "completed" as const };
  // An answer of null leaves the failed result in place with a warning, so the same result can be
  // fetched once more.
  studio.options.recoverImage = async () => null;
  await fetchPicture(studio, studio.panelState.creator.results[0]!);
  expect(studio.status.tone).toBe("warning");
  studio.options.recoverImage = async () => ({ promptCorvantaBatch: { batchId, items: [fetched] } }) as never;
  await fetchPicture(studio, studio.panelState.creator.results[0]!);
  expect(studio.panelState.creator.results).toEqual([fetched]);
});

// Three ways for a run to end without a single item from the host. For deleted threads the run
// goes on with an empty list, so finishing the batch has to fail the tasks; in the other two cases
// run-batch makes a failed item for each task.
test.each([
  ["the whole batch is refused", (answer: PromiseWithResolvers<unknown>) => answer.resolve(refusedAnswer("too many"))],
  [
    "the threads were deleted",
    (answer: PromiseWithResolvers<unknown>) => answer.reject(new Error("velmora_session_deleted")),
  ],
  ["the host is gone", (answer: PromiseWithResolvers<unknown>) => answer.reject(new Error("closed"))],
])("no task stays locked when %s", async (_, end) => {
  const opened = openStudio([{ prompt: "one" }, { prompt: "two" }]);
  const { running, answer } = await order(opened);
  end(answer as PromiseWithResolvers<unknown>);
  await running;
  expect(opened.tasks().map(({ status }) => status)).toEqual(["failed", "failed"]);
  expect(generateAction(opened.studio)).toMatchObject({
    tasks: [{ prompt: "one" }, { prompt: "two" }],
    isDisabled: false,
  });
});

test("without a gateway account a press waits until the credits are known", () => {
  const { studio } = openStudio([{ prompt: "one", model: "gpt-image-2.5-flare", aspectRatio: "16:9" }]);
  delete studio.options.imageBilling;
  const isDisabledWith = (status: "loading" | "ready", availableCredits: number | null) => {
    studio.panelState = { ...studio.panelState, credit: { ...studio.panelState.credit, status, availableCredits } };
    return generateAction(studio).isDisabled;
  };
  expect([isDisabledWith("loading", 3), isDisabledWith("ready", null), isDisabledWith("ready", 3)]).toEqual([
    true,
    true,
    false,
  ]);
  // The credits are still ready at 3, so it is the ratio that disables the button: this model has
  // no pixel size for 8:1.
  updateTask(studio, studio.panelState.creator.selectedTaskId, { aspectRatio: "8:1" });
  expect(generateAction(studio).isDisabled).toBe(true);
});

test("nothing is ordered for an account that has changed while the price was shown", async () => {
  const opened = openStudio([{ prompt: "one" }]);
  const running = runPromptCorvantaGeneration(opened.studio);
  const { answer } = await nextConfirmation(opened);
  // The run compares the same counter after an order. Here it moves while the dialog is open, so
  // the user's yes was given for another account and must not lead to an order.
  opened.studio.imageAccountGeneration++;
  answer.resolve(true);
  await running;
  expect(opened.orders).toEqual([]);
});

test("only the price and the references that the user has confirmed are ordered", async () => {
  const opened = openStudio([{ id: "a", prompt: "one" }]);
  const { studio } = opened;
  const gateway = { price: "$0.20" };
  // What the quote shows. It follows gateway.price in renew alone, so a new label in a dialog
  // proves that the prices were read again.
  let known = "";
  studio.options.imageBilling = {
    ...studio.options.imageBilling!,
    async renew() {
      known = gateway.price;
    },
    quote: () => ({ allowed: true, amount: 1, amountLabel: known, message: "", requiresAcknowledgement: false }),
  };
  const shown = async () => {
    const { summary, answer } = await nextConfirmation(opened);
    return { told: [summary.billing?.quote.amountLabel, summary.referenceCount, summary.isChanged], answer };
  };

  const preparing = Promise.withResolvers<void>();
  studio.referencesUnderWay = 0;
  // Preparing makes the button busy until the promise resolves, so the press in between returns
  // without a dialog.
  const prepared = whilePreparingReferences(studio, () => preparing.promise);
  await runPromptCorvantaGeneration(studio);
  expect(opened.confirmations).toEqual([]);
  preparing.resolve();
  await prepared;

  void runPromptCorvantaGeneration(studio);
  const first = await shown();
  expect(first.told).toEqual(["$0.20", 0, false]);
  // The price rises from $0.20 to $1.50 behind the open dialog. A yes to the old price therefore
  // opens a second one marked as changed, and a reference added behind that one opens a third,
  // with the count going from 0 to 1.
  gateway.price = "$1.50";
  first.answer.resolve(true);
  const second = await shown();
  expect(second.told).toEqual(["$1.50", 0, true]);
  updateTask(studio, "a", { referenceImages: [createReferenceImage("/cat.png")] });
  second.answer.resolve(true);
  const third = await shown();
  expect(third.told).toEqual(["$1.50", 1, true]);
  expect(opened.orders).toEqual([]);
  third.answer.resolve(true);
  await vi.waitFor(() =>
    expect(opened.orders).toMatchObject([{ request: { tasks: [{ referenceImagePath: "/cat.png" }] } }]),
  );
});

test("an order that may have arrived keeps its prompt, whoever writes it", () => {
  const { studio, tasks } = openStudio([
    { id: "a", prompt: "one", status: "failed", errorMessage: submissionUncertain },
  ]);
  updatePromptCorvantaTaskPrompt(studio, "a", "two");
  expect(tasks()).toMatchObject([{ prompt: "one", status: "failed" }]);
  expect(generateAction(studio).tasks).toEqual([]);
});

// Two rows share HTTP 413: with "provider answered" in front it is a setup failure, bare it blames
// the size of the references. An unknown error such as ECONNRESET gets the general text. The
// missing 3 credits stay in the text because the status line reads the number back from it.
test.each([
  ["余额不足，还差 3 次，请兑换。", "余额不足，还差 3 次"],
  ["Insufficient_Credits", "余额不足，请兑换次数后重试。"],
  ["provider answered HTTP 413", "图片生成尚未准备好。请先在 Corvanta 设置中完成模型连接。"],
  ["HTTP 413", "参考图仍然过大，请减少数量或更换图片。"],
  ["4K validation failed", "图片已生成，但未达到 4K 输出要求，未作为成功结果保存。"],
  [`x ${submissionUncertain}`, submissionUncertain],
  [FAILURE_ADVICE.velmora_model_access_required, FAILURE_ADVICE.velmora_model_access_required],
  [`${CHARGED_WITHOUT_IMAGE}。打开原任务即可找回。`, `${CHARGED_WITHOUT_IMAGE}。打开原任务即可找回。`],
  ["ECONNRESET at socket.js:12", "生成失败，请重试。"],
])("the failure %j reads %j, also when it is read twice", (message, text) => {
  expect(promptCorvantaFailureText(message)).toBe(text);
  // A text may pass through here again, so each result must be recognised as itself and not fall
  // back to the general failure.
  expect(promptCorvantaFailureText(text)).toBe(text);
});

test("the status of a batch tells what still has to be settled", () => {
  const item = (status: "completed" | "failed", error?: string) => ({ id: "", path: "", status, error });
  const uncertain = item("failed", submissionUncertain);
  expect(promptCorvantaSettledStatusText([uncertain])).toBe(submissionUncertain);
  const done = item("completed");
  // Uncertain items have the status failed but are counted apart: 2 completed, 1 uncertain and 0
  // failed, not 1.
  expect(promptCorvantaSettledStatusText([done, done, uncertain])).toBe("已完成 2 张，1 张待核实，0 张未成功。");
  expect(promptCorvantaSettledStatusText([item("failed", "x")])).toBe("有 1 项未成功，可编辑后重试。");
  expect(promptCorvantaSettledStatusText([])).toBe("完成，但没有返回可预览图片。");
});

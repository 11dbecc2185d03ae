/*
 * Checks the rules of the queue with short strings that stand for tasks. The first tests call
 * functions on plain lists; the later ones run the operations on a test studio and read its state
 * and notices. Labels and notices are compared in Chinese, so the tests depend on that language
 * being in use.
 */
import { expect, test } from "vitest";
import { promptCorvantaGenerateActionLabel } from "../generation/generate-button.ts";
import { createReferenceImage } from "../references/reference-image.ts";
import { createTestImageStudio } from "../revision/image-studio.fixture.ts";
import { openPromptCorvantaDraftPrompt } from "../studio/open-studio.ts";
import { addPromptCorvantaTask, clearPromptCorvantaDrafts, removePromptCorvantaTask } from "./edit-tasks.ts";
import { createPromptCorvantaTask, type ImageTask, type ImageTaskStatus } from "./image-task.ts";
import { appendPromptCorvantaTask } from "./task-queue.ts";
import { createImageTasksState } from "./tasks-state.ts";

/** "a" is a draft with that prompt, "" a blank one, and "a!generating" a task in that state. Ids are positions. */
const tasksOf = (...wanted: string[]): ImageTask[] =>
  wanted.map((text, index) => {
    // "b!queued" splits into prompt and status; without the mark the status is missing and becomes
    // "draft".
    const [prompt = "", status = "draft"] = text.split("!");
    return createPromptCorvantaTask({ id: String(index), prompt, status: status as ImageTaskStatus });
  });

const openStudio = (...tasks: string[]) =>
  Object.assign(createTestImageStudio(tasksOf(...tasks)), createImageTasksState(), { promptLibraryHasOpened: false });

const promptsIn = (tasks: readonly ImageTask[]) => tasks.map(({ prompt }) => prompt);

// First a blank draft gives up its place, then four pending tasks, the generating one included,
// leave no room, and last the failed and completed tasks drop out.
test.each([
  [
    ["a", "", "b!queued"],
    ["a", "new", "b"],
  ],
  [
    ["a", "b", "c", "d!generating"],
    ["a", "b", "c", "d"],
  ],
  [
    ["x!failed", "y!completed", "a"],
    ["a", "new"],
  ],
])("appending to %j gives %j", (before, after) => {
  const tasks = tasksOf(...before);
  const appended = appendPromptCorvantaTask(tasks, createPromptCorvantaTask({ id: "new", prompt: "new" }));
  expect(promptsIn(appended)).toEqual(after);
  const blank = tasks.find(({ prompt }) => prompt === "");
  // In the first case the new prompt must sit under id "1", which the list of prompts alone
  // wouldn't show.
  if (blank) expect(appended.find(({ prompt }) => prompt === "new")?.id).toBe(blank.id);
});

test("a draft that holds only references is not blank", () => {
  const draft = createPromptCorvantaTask({ referenceImages: [createReferenceImage("/cat.png")] });
  const task = createPromptCorvantaTask({ prompt: "new" });
  expect(appendPromptCorvantaTask([draft], task)).toEqual([draft, task]);
});

// A running task turns the label from generating to queueing. With "0" enlarged beside a blank
// draft, the label gives the count 1 instead of naming the current task.
test.each([
  [["a", "b", "c"], null, "生成 3 项"],
  [["a", "b", "c", "d!generating"], null, "队列 +3"],
  [["a", "b"], "1", "生成当前任务"],
  [["a", "b", "c!queued"], "1", "队列当前任务"],
  [["a", ""], "0", "生成 1 项"],
  [["", ""], null, "生成"],
])("with %j and %j enlarged the button reads %j", (tasks, focused, label) => {
  expect(promptCorvantaGenerateActionLabel(tasksOf(...tasks), focused)).toBe(label);
});

test("a full queue takes no further task, except in a blank draft", () => {
  const full = openStudio("a", "b", "c", "d");
  addPromptCorvantaTask(full);
  expect(openPromptCorvantaDraftPrompt(full, "new")).toBeNull();
  expect(promptsIn(full.panelState.creator.tasks)).toEqual(["a", "b", "c", "d"]);
  // The two ways in have their own notices: adding a task gives the short one, opening a prompt
  // the longer one.
  expect(full.notices).toEqual(["最多保留 4 个待处理任务", "最多保留 4 个待处理任务，请先处理已有草稿"]);

  // A failed task counts for a prompt that comes from elsewhere: it must not push the failure out.
  const withBlank = openStudio("a", "", "b", "c!failed");
  // A prompt of spaces is refused and leaves the blank draft free for the next call.
  expect(openPromptCorvantaDraftPrompt(withBlank, " ")).toBeNull();
  expect(openPromptCorvantaDraftPrompt(withBlank, "new", "3:4")).toMatchObject({ aspectRatio: "3:4" });
  expect(promptsIn(withBlank.panelState.creator.tasks)).toEqual(["a", "new", "b", "c"]);
});

test("removing and clearing leave what is being made, and never an empty list", () => {
  const studio = openStudio("a", "b!generating", "c!failed");
  // Task "1" is being made, so this call must change nothing. Once "0" is gone, the selection is
  // expected on the editable "2", although "1" comes first.
  removePromptCorvantaTask(studio, "1");
  removePromptCorvantaTask(studio, "0");
  expect(promptsIn(studio.panelState.creator.tasks)).toEqual(["b", "c"]);
  expect(studio.panelState.creator).toMatchObject({ selectedTaskId: "2", prompt: "c" });
  clearPromptCorvantaDrafts(studio);
  // The failed task goes with the drafts. The one left can't be edited, so the creator isn't
  // dirty.
  expect(studio.panelState.creator).toMatchObject({ tasks: [{ id: "1" }], selectedTaskId: "1", dirty: false });

  const last = openStudio("a");
  removePromptCorvantaTask(last, "0");
  expect(last.panelState.creator.tasks).toMatchObject([{ prompt: "", status: "draft" }]);
});

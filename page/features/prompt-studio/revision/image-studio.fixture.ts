/*
 * Builds an image studio from partial tasks, with a real panel state and revision state but stubs
 * for the host, the options and drawing. Notices are collected in a list that the test can read.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { createInitialPromptCorvantaPanelState } from "../studio/panel-state.ts";
import { createPromptCorvantaTask, type ImageTask } from "../tasks/image-task.ts";
import { testVideoBilling } from "../video/studio.fixture.ts";
import { createImageRevisionState } from "./revision-state.ts";

/** A studio without a screen, and what it told the user. */
export function createTestImageStudio(
  tasks: Partial<ImageTask>[] = [{}],
  { api = {}, sessions = [] }: { api?: Partial<CorvantaApi>; sessions?: Session[] } = {},
): ImageStudio & { notices: string[] } {
  const notices: string[] = [];
  const panelState = createInitialPromptCorvantaPanelState();
  const all = tasks.map(createPromptCorvantaTask);
  // Selects the first task, so `tasks` must not be empty.
  panelState.creator = { ...panelState.creator, tasks: all, selectedTaskId: all[0]!.id };
  const studio = {
    ...createImageRevisionState(),
    page: {
      api: { readImageDataUrl: async () => "data:image/png;base64,AA==", ...api },
      // The signal is aborted from the start, so work bound to the page being shown counts as
      // over.
      whileShown: () => AbortSignal.abort(),
    },
    options: {
      notify: (message: string) => notices.push(message),
      loadRevisionDraftSessions: async () => sessions,
      imageBilling: testVideoBilling,
      loadHistory: async () => [],
      loadAccountTasks: async () => [],
    },
    panelState,
    render() {},
    imageAccountGeneration: 0,
    imageHistoryLoadSequence: 0,
  };
  // `notices` is the very array that `notify` pushes to, so later messages appear in it too.
  return Object.assign(studio as unknown as ImageStudio, { notices });
}

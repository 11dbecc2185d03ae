import { vi } from "vitest";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import type { StudioPage } from "../../prompt-studio/studio-page.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import { bindPromptCorvantaDramaProject } from "./bind.ts";
import type { DramaScreens } from "./screens.ts";
import type { DramaWorkspace } from "./workspace.ts";

export interface TestDramaStudio {
  workspace: DramaWorkspace;
  /** What the host holds. Raise `version` with every change. */
  host: { version: number; projects: DramaProjectDocument[] };
  screens: DramaScreens;
}

/** A drama studio in the page, over a host that holds these projects. Its rooms only note that they were called. */
export function openTestDramaStudio(
  projects: DramaProjectDocument[] = [],
  calls: Partial<DramaHostCalls> = {},
): TestDramaStudio {
  const host = { version: 1, projects };
  // `calls` is spread last, so a test can replace any of these answers.
  const api: Partial<DramaHostCalls> = {
    getPromptCorvantaDramaVersion: async () => host.version,
    listPromptCorvantaDramaProjects: async () => ({ projects: host.projects, templates: [] }),
    getPromptCorvantaDramaDirectorStatus: async () => ({ available: true }),
    ensurePromptCorvantaDramaDefaultAssets: async () => ({ assets: [] }),
    listPromptCorvantaDramaAssets: async () => [],
    async deletePromptCorvantaDramaProject({ projectId }) {
      // Assigns a new array, so the one the test passed in keeps its projects.
      host.projects = host.projects.filter(({ id }) => id !== projectId);
      host.version++;
    },
    ...calls,
  };
  // Images and videos share this object, so the `refresh` spy counts the calls of both.
  const billing = {
    // The gateway takes its time, and nothing waits for it.
    load: () => new Promise(() => {}),
    refresh: vi.fn(async () => {}),
    models: () => [],
    balanceLabel: () => "余额 $4.00",
  } as Partial<MediaBillingPort> as MediaBillingPort;
  // The cast hides that only these members exist. Others read as undefined.
  const page = {
    api,
    // Nothing keeps the controller, so this signal is never aborted.
    whileShown: () => new AbortController().signal,
    studios: { billing: { image: billing, video: billing } },
  } as unknown as StudioPage;
  const screens = {
    renderQuick: vi.fn(),
    renderProfessional: vi.fn(),
    showTutorial: vi.fn(),
    showTasks: vi.fn(),
    savePlan: vi.fn(),
  } as Partial<DramaScreens> as DramaScreens;
  const place = () => document.body.appendChild(document.createElement("div"));
  const workspace = bindPromptCorvantaDramaProject({
    page,
    screens,
    panel: place(),
    tools: place(),
    onOpenAssets() {},
    onChooseInspiration: async () => null,
    onCreateMaterial() {},
  });
  return { workspace, host, screens };
}

// Measures a long drama: 20 episodes of 50 shots, each generated twice.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { shownProjects } from "../../host/features/drama/projects/shown-projects.ts";
import type { DramaProjectDocument, DramaShot } from "../../shared/drama/project-records.ts";
import type { DramaShotUpdate } from "../../shared/drama/requests.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

const EPISODES = 20;
const SHOTS = 50;
const RUNS = 9;

const prompt = "雨水顺着站台的铁棚滴下来，女孩把信折好放进口袋，回头看见那盏灯又亮了一次。".repeat(8);
const context = "角色与风格：她总穿着一件红色的雨衣，说话很轻。".repeat(30);

export async function benchDrama(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  const host = new CorvantaBackendHost(folder, undefined, { backgroundAutomationEnabled: false });
  try {
    // The project is filled in place, past the host's own methods. This relies on the returned
    // object being the record that the host keeps, since updatesOf looks the shots up there.
    const project = host.createPromptCorvantaDramaProject({ brief: "雨夜的车站", mode: "professional" });
    fill(project);
    // Gets the first write out of the way, so it doesn't fall into the measurements.
    await host.saved();
    const { id: projectId } = project;
    const edit = () => host.savePromptCorvantaDramaProject({ projectId, shots: updatesOf(host, projectId) });
    // Gives the median stall of the event loop over nine runs, not how long the work took: work
    // that often yields can take long and still hold the host briefly. The async wrapper lets
    // plain functions and promises be measured alike.
    const held = async (work: () => Promise<unknown> | unknown) => {
      const holds = [];
      for (let run = 0; run < RUNS; run++) holds.push((await watchEventLoop(async () => work())).ownStall);
      return milliseconds(median(holds));
    };
    // Counts characters, not bytes. A Chinese character is one here but three in UTF-8.
    const text = JSON.stringify(host.listPromptCorvantaDramaProjects());
    // The awaits in the text run from left to right, one at a time, so no measurement overlaps
    // another and the edits come before the writing.
    return [
      `a drama of ${EPISODES * SHOTS} shots is ${(text.length / 1e6).toFixed(1)} million characters`,
      `a poll that finds nothing new holds the host for ${await held(host.getPromptCorvantaDramaVersion)}, one that reads it anew for ${await held(() => JSON.stringify(shownProjects(host.listPromptCorvantaDramaProjects())))}, editing all its shots for ${await held(edit)}, and writing it for ${await held(() => host.saved())} (the aim is 20 ms each)`,
    ];
  } finally {
    host.dispose();
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Sends every shot back with its stored duration and assets. The channel is new to it, as fill
 * sets none.
 */
function updatesOf(host: CorvantaBackendHost, projectId: string): DramaShotUpdate[] {
  const { shots } = host.promptCorvantaDramaProjects.projects.find(({ id }) => id === projectId)!;
  return shots.map(({ id, durationMs, assetRevisionIds }) => ({
    ...{ shotId: id, prompt, durationMs, mode: "H3", channel: "cinematic", assetRevisionIds },
  }));
}

/**
 * The order matters: the shots are made from the ids in the episodes, and the attempts from the
 * shots. The id "shot-3-7" is the seventh shot of the third episode.
 */
function fill(project: DramaProjectDocument): void {
  project.episodes = Array.from({ length: EPISODES }, (_, episode) => ({
    id: `episode-${episode + 1}`,
    title: `第${episode + 1}集`,
    durationMs: SHOTS * 5000,
    shotIds: Array.from({ length: SHOTS }, (_, shot) => `shot-${episode + 1}-${shot + 1}`),
  }));
  project.timeline.episodeIds = project.episodes.map(({ id }) => id);
  project.shots = project.episodes.flatMap(({ shotIds }) =>
    shotIds.map(
      (id): DramaShot => ({ id, durationMs: 5000, assetRevisionIds: [], generationAttemptIds: [], prompt, mode: "H3" }),
    ),
  );
  // Two attempts for each of 1000 shots make 2000. Each has its own copy of the shot, so a later
  // edit of the shot leaves the attempt as it was submitted. The long context is written out in
  // every one of them, which makes up much of the project's size.
  project.generationAttempts = project.shots.flatMap((submittedShot) =>
    [1, 2].map((number) => ({
      id: `attempt-${submittedShot.id}-${number}`,
      shotId: submittedShot.id,
      provider: "velmora",
      status: "failed" as const,
      createdAt: "2026-01-01T00:00:00.000Z",
      ...{ outputUri: null, jobId: null, errorMessage: null, takeId: null },
      submittedShot: structuredClone(submittedShot),
      submittedContext: context,
    })),
  );
}

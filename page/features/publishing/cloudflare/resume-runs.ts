// A reload of the window ends neither a deploy nor an upload. The new window follows them, and tells how they end.
import type { LastRun, RunState } from "../../../../shared/publishing/runs.ts";
import { followUpload } from "./bucket-upload.ts";
import { readConfig } from "./configuration.ts";
import { followDeploy } from "./deploy-flow.ts";
import type { Ask } from "./run-progress.ts";
import { isUntold } from "./untold-run.ts";
import type { Run, Workbench } from "./workbench.ts";

const PAUSE_MS = 500;

export async function resumeRuns(bench: Workbench): Promise<void> {
  const { api } = bench.page;
  const { deploy, upload } = await api.cfLastRuns();
  const source = deploy?.request.source;
  if (source && isUntold(deploy)) {
    bench.resumedSource = source.sourcePath;
    void followDeploy(bench, source, runOf(deploy), joining(api.cfDeployState));
  }
  if (upload && isUntold(upload)) {
    const { bucketName, keyPrefix, items, createIfMissing, enableDevUrl, isPublicRefused } = upload.request;
    const { accountId } = upload;
    // A consent holds for the account it was given in, so that one must be known.
    await readConfig(bench);
    if (enableDevUrl === true && bench.config?.accountId === accountId) bench.publicBuckets.set(bucketName, true);
    if (enableDevUrl === false) bench.privateBucket = bucketName;
    if (isPublicRefused) bench.publicBuckets.set("", false);
    bench.change({
      typed: { ...bench.typed, bucket: bucketName, prefix: keyPrefix ?? "" },
      uploadPaths: items.map(({ localPath }) => localPath),
      createsBucket: createIfMissing,
    });
    void followUpload(bench, { name: bucketName, accountId }, runOf(upload), joining(api.cfUploadState));
  }
}

const runOf = <Progress>({ progress, startedAt }: LastRun<unknown, Progress, unknown>): Run<Progress> => ({
  state: "active",
  progress,
  startedAt,
});

/** The host reports only to the window that began the run, so this one asks. */
function joining<Progress, Answer>(read: () => Promise<RunState<Progress, Answer> | undefined>): Ask<Progress, Answer> {
  return async (onProgress) => {
    for (let run = await read(); run; run = await read()) {
      if (run.outcome && "answer" in run.outcome) return run.outcome.answer;
      if (run.outcome) throw new Error(run.outcome.failure);
      onProgress(run.progress);
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
    throw new Error("The run is unknown.");
  };
}

/*
 * Leads a deploy to Cloudflare Pages from the choice of a source to its published address.
 * setSource puts a source on the bench and has its preview read; runDeployPages starts the run,
 * and followDeploy turns the answer into a result, a notice about another account or a request for
 * authorization. Sources are compared by identity, so an answer that comes late for a replaced
 * source is dropped; pass the same object on, not a copy.
 */
import { displayNameForPath } from "../../../../shared/paths.ts";
import { type CloudflarePublishSource, isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import type { PagesDeployAnswer, PagesDeployProgress } from "../../../../shared/publishing/runs.ts";
import { readPublishedAddresses } from "../../../conversation/artifacts/published-addresses.ts";
import { readConfig, readUnfinished } from "./configuration.ts";
import { type Ask, followRun, startRun } from "./run-progress.ts";
import { failure, notice, type Run, type Workbench } from "./workbench.ts";

export type SourceKind = CloudflarePublishSource["kind"];

/**
 * Names of methods on page.api by kind of source. A new kind needs an entry here, or the lookup in
 * runPickSource no longer passes the type check.
 */
const pickers = {
  "html-file": "pickHtmlStudioSource",
  "node-project": "pickCloudflarePagesProjectFolder",
  "built-static-directory": "pickCloudflarePagesBuiltDirectory",
} as const;

function sourceAt(path: string, kind: SourceKind, origin: CloudflarePublishSource["origin"]): CloudflarePublishSource {
  return { kind, origin, sourcePath: path.trim(), displayName: displayNameForPath(path.trim()) };
}

/** A running deploy keeps its source, or its address would appear under another one's name. */
export function setSource(bench: Workbench, given: CloudflarePublishSource | string): void {
  if (!bench.isDeploying) {
    // A bare path is taken for an HTML file from an artifact card.
    const source = typeof given === "string" ? sourceAt(given, "html-file", "artifact-card") : given;
    bench.change({ source, preview: null, deploy: null, deployed: null });
    void readSource(bench);
  }
  bench.say("deploy", bench.isDeploying ? notice("stillDeploying", "error") : null);
}

/** Which files would be published, and where they were before. */
export async function readSource(bench: Workbench): Promise<void> {
  const { source } = bench;
  if (!source) return;
  // A deploy says what is wrong with it.
  const preview = await bench.page.api.cfPreviewSource(source).catch(() => null);
  // The user may have chosen another source during the preview, and this answer would then
  // describe the wrong one.
  if (source !== bench.source) return;
  // The preview can name an unbuilt project behind the source. That project then becomes the
  // source, with the origin kept, and setSource starts a new preview for it. A failed preview is
  // stored as null.
  if (preview?.unbuilt) setSource(bench, sourceAt(preview.unbuilt, "node-project", source.origin));
  else bench.change({ preview });
}

export function runPickSource(bench: Workbench, kind: SourceKind): Promise<void> {
  return bench.run("pick", "deploy", "pickFailed", async () => {
    bench.say("deploy", notice(`pick.${kind}.prompt`));
    const path = await bench.page.api[pickers[kind]]();
    // Cancelling changes no source; the notice only differs by whether an earlier one is still
    // there.
    if (!path) return notice(bench.source ? "pickCancelledKept" : "pickCancelled");
    setSource(bench, sourceAt(path, kind, "manual-picker"));
    // A file that isn't HTML still becomes the source, but with an error notice in place of the
    // usual one.
    return kind === "html-file" && !isHtmlArtifactPath(path) ? notice("notHtml", "error") : notice(`pick.${kind}.done`);
  });
}

/** With the id of an unfinished run it goes to the same address. */
export async function runDeployPages(bench: Workbench, unfinishedId?: string): Promise<void> {
  await bench.resumed;
  // Read after the wait, since resuming an earlier run can put another source on the bench.
  const { source } = bench;
  if (bench.isDeploying) return;
  if (!source?.sourcePath.trim()) return bench.say("deploy", notice("chooseFirst", "error"));
  const deploy = startRun<PagesDeployProgress>({ stage: "inspecting" });
  await followDeploy(bench, source, deploy, (onProgress) =>
    bench.page.api.cfDeployPages({ source, unfinishedId }, onProgress),
  );
}

export async function followDeploy(
  bench: Workbench,
  source: CloudflarePublishSource,
  deploy: Run<PagesDeployProgress>,
  ask: Ask<PagesDeployProgress, PagesDeployAnswer>,
): Promise<void> {
  // `deployed` is emptied first, because its value at the end decides whether this run succeeded.
  bench.change({ source, deploy, deployed: null });
  bench.say("deploy", notice("deploying"));
  await followRun(bench, "deploy", deploy, async (onProgress) => {
    try {
      const answer = await ask(onProgress);
      // Only answers that aren't a finished deploy carry a `code`. The result and the removal of
      // the "deploying" notice go into one change.
      if (!("code" in answer)) bench.change({ deployed: answer, notices: { ...bench.notices, deploy: null } });
      else if (answer.code === "OTHER_ACCOUNT") {
        bench.change({ deploy: null });
        bench.say("deploy", notice("otherAccount", "error"));
      } else await askForAuthorization(bench, source);
    } catch (error) {
      bench.say("deploy", failure("deployFailed", error));
    }
    // Read again after success and failure alike, as either can alter which runs are unfinished.
    await readUnfinished(bench);
    if (bench.deployed) void readPublishedAddresses();
    return bench.deployed !== null;
  });
}

async function askForAuthorization(bench: Workbench, source: CloudflarePublishSource): Promise<void> {
  // Marks the authorization as lost on the bench at once, without asking the host. As accountId
  // becomes null, the next takeConfig with a real account sees a change and forgets the buckets.
  const config = bench.config && {
    ...bench.config,
    authStatus: "unauthorized" as const,
    accountId: null,
    accountLabel: null,
  };
  bench.change({ config, deploy: null });
  bench.say("deploy", notice("authorizationLost", "error"));
  // A function, not a value, because it is asked again after each wait.
  const isActive = () => bench.isShown && bench.source === source;
  // Doesn't deploy again by itself: it clears the notice if the authorization is back and puts the
  // focus on the deploy button. The second check keeps the focus from jumping if the user moved on
  // while the configuration was read.
  async function restore(): Promise<void> {
    if (!isActive()) return;
    await readConfig(bench);
    if (!isActive()) return;
    if (bench.isAuthorized) bench.say("deploy", null);
    document.getElementById("cloudflare-deploy-pages")?.focus();
  }
  const request = { capability: "cloudflare.authorization", source: "cloudflare.publish", mode: "hard" } as const;
  if (isActive()) await bench.page.preflights.gates.open(request, restore, undefined, isActive);
}

/*
 * Binds the requests of two channel groups to methods of the host, most of them passed straight
 * on. Deploys and uploads do more: each puts a fresh record into the host's `lastPublishingRuns`,
 * and `whileNoted` writes progress and outcome into it. The state requests read the same records,
 * so they can be answered while a run is still going.
 */
import { cloudflareAccountMembers, publishingMembers } from "../../../bridge/channels/publishing.ts";
import { disconnectedCloudflare } from "../../../shared/publishing/cloudflare.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import { progressReporter } from "../../core/request-door.ts";
import { ifSavable } from "../../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { desktopOf } from "../../host-desktop.ts";
import { stateOf, whileNoted } from "./runs.ts";

export function answerPublishingRequests(door: RequestDoor, host: CorvantaBackendHost): void {
  door.answer(cloudflareAccountMembers, {
    cfGetConfig: () => host.refreshCloudflareConfig(),
    cfSaveConfig: ifSavable(host, host.saveCloudflareConfig),
    cfTestWorkersAi: () => host.testCloudflareWorkersAi(),
    cfConnectorGetState: () => host.cloudflareAction("getSnapshot"),
    cfConnectorConnect: () => host.cloudflareAction("connect"),
    cfConnectorCheck: () => host.cloudflareAction("check"),
    async cfConnectorCancel() {
      if (await host.findCloudflareConnector()) return host.cloudflareAction("cancel");
      // A gate cancels the authorization that it has started, whichever kind it is.
      host.stopPublishing("login");
      // Without a connector there is no snapshot to return, so the answer is the plain
      // disconnected state.
      return disconnectedCloudflare();
    },
    cfConnectorDisconnect: () => host.cloudflareAction("disconnect"),
    cfConnectorSelectAccount: (accountId) => host.cloudflareAction("selectAccount", accountId),
  });

  async function openInBrowser(address: string): Promise<void> {
    // A false result becomes an error, so that the authorization learns that no page was opened.
    if (!(await desktopOf(host).openAddress(address))) throw new Error("The browser could not be opened.");
  }
  // Inside the handlers of the same name these still mean the members, since a method's short form
  // binds no name of its own.
  const { cfDeployPages, cfUploadR2, cfPickR2Uploads } = publishingMembers;
  const { lastPublishingRuns: lastRuns } = host;
  door.answer(publishingMembers, {
    cfAuthorize: async () => (await host.authorizeCloudflare(openInBrowser)).config,
    cfCheckStatus: () => host.checkCloudflareStatus(),
    cfPreviewSource: (source) => host.previewCloudflarePagesSource(source),
    cfFindPublishedAddresses: (paths) => host.findPublishedAddresses(paths),
    cfDeployPages(request, callId) {
      // A new object for each run: an earlier one that is still going writes to its own record,
      // not to this one.
      lastRuns.deploy = { request, startedAt: Date.now(), progress: { stage: "inspecting" } };
      return whileNoted(lastRuns.deploy, progressReporter(host, cfDeployPages, callId), (onProgress) =>
        host.deployCloudflarePages(request, { onProgress }),
      );
    },
    cfUploadR2(request, callId) {
      // Read before the work starts, so the record keeps the account with which the upload began.
      const { accountId } = host.cloudflareConfig;
      // This stage stands while the bucket is looked up or created; the first report from
      // `uploadToBucket` is already "address".
      lastRuns.upload = { request, accountId, startedAt: Date.now(), progress: { stage: "bucket" } };
      return whileNoted(lastRuns.upload, progressReporter(host, cfUploadR2, callId), (onProgress) =>
        host.uploadR2Objects(request, onProgress),
      );
    },
    cfLastRuns: async () => lastRuns,
    // Leaves out the request and the start time, which `cfLastRuns` includes, and is undefined
    // before the first run.
    cfDeployState: async () => stateOf(lastRuns.deploy),
    cfUploadState: async () => stateOf(lastRuns.upload),
    cfStopPublishing: (run) => host.stopPublishing(run),
    cfListUnfinished: () => host.listUnfinishedRuns(),
    cfTakeDown: (id) => host.takeDownDeploy(id),
    cfForgetUnfinished: (id) => host.forgetUnfinishedRun(id),
    cfListR2Buckets: () => host.listR2Buckets(),
    cfPickR2Uploads: (mode, callId) => host.pickR2Uploads(mode, progressReporter(host, cfPickR2Uploads, callId)),
    pickCloudflarePagesProjectFolder: () => host.pickCloudflarePagesProjectFolder(),
    pickCloudflarePagesBuiltDirectory: () => host.pickCloudflarePagesBuiltDirectory(),
  });
}

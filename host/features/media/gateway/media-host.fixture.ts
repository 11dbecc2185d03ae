import { onTestFinished } from "vitest";
import { createMediaFeature, imageHostAt, practiceImageHost } from "../../../../dev/gateway/media/media-gateway.ts";
import type { MediaOptions } from "../../../../dev/gateway/media/media-services.ts";
import { startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { openSignedInHost } from "../../../../dev/signed-in-host.ts";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import { useGatewayOrigin } from "../../../../shared/account/sites.ts";
import type {
  PromptCorvantaImageRequest,
  PromptCorvantaVideoGenerationRequest,
} from "../../../../shared/media/generation.ts";
import type { RuntimeEvent } from "../../../../shared/session/progress/runtime-event.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { HostOptions } from "../../../host-options.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { galleryItemsOf } from "./gallery-session.ts";

interface MediaTestOptions extends Pick<MediaOptions, "observe"> {
  /** The gateway answers pictures with an address. */
  byAddress?: boolean;
  host?: HostOptions;
}

/** A signed-in host with a gateway of its own. `restart` quits the host and starts the next. */
export async function startMediaHost({ byAddress, observe, host: options }: MediaTestOptions = {}) {
  const folder = createTestFolder();
  const gateway = await startStandInGateway({
    features: [createMediaFeature({ observe, imageHost: byAddress ? practiceImageHost : undefined })],
  });
  // The short poll interval keeps tests from waiting long for a result.
  const mediaGateway = { ...imageHostAt(gateway.origin), pollIntervalMs: 20 };
  const events: RuntimeEvent[] = [];
  // Reopens the same folder each time, so a later host starts from what the earlier one wrote
  // there.
  const open = () =>
    openSignedInHost(folder, gateway.origin, (event) => events.push(event), { mediaGateway, ...options });
  let host = await open();
  // Reads the variable when the test ends, so it disposes the host of the last restart and not the
  // first one. The gateway closes after the host that uses it.
  onTestFinished(async () => {
    host.dispose();
    useGatewayOrigin(undefined);
    await gateway.close();
  });
  // `host` here stays the first host. After a restart, a test must use the one that `restart`
  // returns.
  return {
    host,
    gateway,
    folder,
    /** What the hosts have told the window. */
    events,
    // Worked out at each call from all requests so far, including those made before a restart.
    submissions: () => gateway.asked.filter(({ method }) => method === "POST"),
    async restart() {
      host.dispose();
      host = await open();
      return host;
    },
  };
}

export const imageOrder = (members: PromptCorvantaImageRequest = {}): PromptCorvantaImageRequest => ({
  ...gatewayBilling,
  batchId: "prompt-corvanta-batch-one",
  prompt: "海边的灯塔",
  model: "gpt-image-2-c",
  aspectRatio: "1:1",
  resolution: "1K",
  ...members,
});

export const videoOrder = (
  members: Partial<PromptCorvantaVideoGenerationRequest> = {},
): PromptCorvantaVideoGenerationRequest => ({
  ...gatewayBilling,
  jobId: "video-job-one",
  providerId: "velmora",
  model: "seedance-2.5",
  prompt: "海浪",
  ratio: "1:1",
  resolution: "480p",
  durationSeconds: 4,
  ...members,
});

/**
 * Goes session by session, with the pictures of a session before its videos.
 */
export const shownItems = (host: CorvantaBackendHost) =>
  [...host.sessions.values()].flatMap((session) => [
    ...galleryItemsOf(session, "image"),
    ...galleryItemsOf(session, "video"),
  ]);

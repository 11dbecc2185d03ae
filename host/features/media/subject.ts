// What surrounds the studios' generation: prompts and drafts, references, files, the agent's pictures and the media site.
import { dirname } from "node:path";
import { LIBRARY_MEDIA_PREFIX, PROMPT_LIBRARY_PREFIX } from "../../../shared/media/library.ts";
import { isConfigured, originOf } from "../../../shared/media/origins.ts";
import { LOCAL_VIDEO_PREFIX } from "../../../shared/system/schemes.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import * as agentImages from "./agent-images/operations.ts";
import { getPanelOrder } from "./agent-images/own-thread.ts";
import * as credits from "./credits/operations.ts";
import * as drafts from "./drafts/operations.ts";
import * as files from "./files/operations.ts";
import { createLocalVideoPreviewRegistry, type LocalVideoPreviewRegistry } from "./files/preview-addresses.ts";
import { serveLocalVideo } from "./files/serve-video.ts";
import type { VideoPreviewService } from "./files/video-preview.ts";
import * as gameImages from "./game-images/operations.ts";
import * as handoff from "./handoff/operations.ts";
import { askBeforeLosingPaidWork, PaidWork } from "./paid-work.ts";
import { createPromptLibraryProtocol, type PromptLibraryProtocol } from "./prompt-library/protocol.ts";
import { getPromptLibraryOrigin } from "./prompt-library/public-origin.ts";
import { readBaselineFile, serveLibraryMedia } from "./prompt-library/shipped-library.ts";
import { createPromptCorvantaCharacterReferenceMaterializer } from "./references/character-reference.ts";
import { createPromptCorvantaLibraryReferenceMaterializer } from "./references/library-reference.ts";
import { answerMediaRequests } from "./requests.ts";
import * as revision from "./revision/operations.ts";
import * as runRecords from "./run-records/operations.ts";
import { hasService, serviceFetch } from "./service-fetch.ts";
import * as sprites from "./sprites/operations.ts";
import { createVidoraAccountSync, type VidoraAccountSync } from "./vidora/account-sync.ts";

/**
 * The functions below read these members straight from the host, as in `host.paidWork`, so their
 * names share one namespace with everything else on it.
 */
export interface MediaState {
  readonly localVideoPreviews: LocalVideoPreviewRegistry;
  /** By their folder of generated videos. */
  readonly videoPreviewServices: Map<string, VideoPreviewService>;
  /** Ends them when the application quits. */
  readonly videoConversions: AbortController;
  /** An update waits for it, and a quit asks first. */
  readonly paidWork: PaidWork;
  /**
   * Keeps its place on the host because the page's requests under the library prefix are answered
   * by this one object.
   */
  readonly promptLibrary: PromptLibraryProtocol;
  /** Of the stand-in that the page was told to read. */
  readonly practiceLibraryOrigins: Set<string>;
  readonly materializeCharacterReference: ReturnType<typeof createPromptCorvantaCharacterReferenceMaterializer>;
  readonly materializeLibraryReference: ReturnType<typeof createPromptCorvantaLibraryReferenceMaterializer>;
  readonly vidoraAccountSync: VidoraAccountSync;
}

/**
 * The spreads flatten the operations of several modules into one object. If two modules export the
 * same name, the later spread wins at run time, so a new operation needs a name that no other
 * module here uses.
 */
const operations = {
  ...{ ...revision, ...drafts, ...handoff, ...runRecords },
  ...{ ...agentImages, ...gameImages, ...sprites, ...credits, ...files },
  getPanelOrder,
  getPromptLibraryOrigin,
};

/**
 * `createState` can be named here although it stands further down, because function declarations
 * are hoisted. `operations` is a constant and has to come first.
 */
export const media: Subject<MediaState, typeof operations> = {
  operations,
  createState,
  answer: answerMediaRequests,
  serve: {
    [LOCAL_VIDEO_PREFIX]: serveLocalVideo,
    // This handler needs the host for its protocol object. The library media below are served from
    // the request alone, so that handler ignores the host.
    [PROMPT_LIBRARY_PREFIX]: (host, { url, method }) => host.promptLibrary.handle(url, method),
    [LIBRARY_MEDIA_PREFIX]: (_, request) => serveLibraryMedia(request),
  },
  // `originOf` is asked only once the origin is known to be configured. The set is read anew at
  // each call, so an origin added after the start is included from the next call on.
  pageOrigins: (host) => [
    ...(isConfigured("promptLibrary") ? [originOf("promptLibrary")] : []),
    ...host.practiceLibraryOrigins,
  ],
  // While no paid work runs, the `&&` passes on the falsy value. Otherwise the result is the name
  // of the work in both languages.
  busy: (host) => host.paidWork.isRunning && { "zh-CN": "付费生成", "en-US": "Paid generation" },
  start: {
    // The question about paid work is set up in every case, but the account sync starts only where
    // the media site's service is there to be asked.
    others(host) {
      askBeforeLosingPaidWork(host);
      if (hasService("mediaSite", host.options.standIns)) host.vidoraAccountSync.start();
    },
  },
  dispose: {
    // This also reaches a sync that was never started, because `start` skips it without the media
    // site. Its `dispose` has to bear that.
    accountMedia: (host) => host.vidoraAccountSync.dispose(),
    // An aborted controller can't be used again. A new one comes only with a new state.
    others: (host) => host.videoConversions.abort(),
  },
};

/**
 * Gives each call its own maps, controller and paid-work record, so two hosts share none of them.
 */
function createState(host: CorvantaBackendHost): MediaState {
  const { standIns, storageLayout } = host.options;
  // With a storage layout, the folder is the parent of the user state root: a root of
  // "/data/state" gives "/data". Without a layout, the host's storage root is used as it is.
  const userDataPath = storageLayout ? dirname(storageLayout.userStateRoot()) : host.storageRoot;
  return {
    localVideoPreviews: createLocalVideoPreviewRegistry(),
    videoPreviewServices: new Map(),
    videoConversions: new AbortController(),
    paidWork: new PaidWork(),
    promptLibrary: createPromptLibraryProtocol({
      readBaselineFile,
      fetch: serviceFetch("promptLibrary", standIns),
      // A remote failure ends in a warning here and isn't shown to the user by this callback.
      reportRemoteFailure: (report) => console.warn("[prompt-library] Showing the offline library.", report),
    }),
    practiceLibraryOrigins: new Set(),
    materializeCharacterReference: createPromptCorvantaCharacterReferenceMaterializer({
      userDataPath,
      fetcher: serviceFetch("portraits", standIns),
    }),
    materializeLibraryReference: createPromptCorvantaLibraryReferenceMaterializer({
      userDataPath,
      fetcher: serviceFetch("referenceIndex", standIns),
    }),
    vidoraAccountSync: createVidoraAccountSync({
      fetch: serviceFetch("mediaSite", standIns),
      // These three are functions so that the host is read when the sync asks, not while the state
      // is still being built. The sync thus sees the credentials and tasks of that moment.
      readCredential: () => host.velmoraCredentials.read(),
      readTasks: () => host.getPromptCorvantaMediaTasks(),
      readCatalog: () => host.getPromptCorvantaMediaCatalog(),
    }),
  };
}

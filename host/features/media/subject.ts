// What surrounds the generation of pictures and videos: prompts and drafts, references, files and the media site.
import type { Subject } from "../../subject.ts";
import * as files from "./files/operations.ts";
import {
  createLocalVideoPreviewRegistry,
  LOCAL_VIDEO_PREFIX,
  type LocalVideoPreviewRegistry,
} from "./files/preview-addresses.ts";
import { serveLocalVideo } from "./files/serve-video.ts";
import type { VideoPreviewService } from "./files/video-preview.ts";
import * as handoff from "./handoff/operations.ts";
import { answerMediaRequests } from "./requests.ts";
import * as revision from "./revision/operations.ts";

export interface MediaState {
  readonly localVideoPreviews: LocalVideoPreviewRegistry;
  /** By their folder of generated videos. */
  readonly videoPreviewServices: Map<string, VideoPreviewService>;
  /** Ends them when the application quits. */
  readonly videoConversions: AbortController;
}

const operations = { ...files, ...handoff, ...revision };

export const media: Subject<MediaState, typeof operations> = {
  operations,
  createState: () => ({
    localVideoPreviews: createLocalVideoPreviewRegistry(),
    videoPreviewServices: new Map(),
    videoConversions: new AbortController(),
  }),
  answer: answerMediaRequests,
  serve: { [LOCAL_VIDEO_PREFIX]: serveLocalVideo },
  dispose: { others: (host) => host.videoConversions.abort() },
};

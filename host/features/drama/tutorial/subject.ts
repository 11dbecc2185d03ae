// The films and pictures of the drama tutorial.
import { dirname, join } from "node:path";
import { dramaTutorialMembers } from "../../../../bridge/channels/drama.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { Subject } from "../../../subject.ts";
import { fetchTutorialFile } from "./built-in-media.ts";
import { removeSupersededBundles, type TutorialMedia } from "./bundle.ts";
import { cacheDramaTutorialMedia } from "./cache.ts";

/**
 * The operation and the clean-up at the start must both get this folder, so neither builds the
 * path itself.
 */
const cacheFolder = ({ storageFile }: CorvantaBackendHost) => join(dirname(storageFile), "prompt-corvanta-tutorial");

/**
 * Without a manifest in the options, the cache takes the built-in one.
 */
const operations = {
  getPromptCorvantaDramaTutorialMedia: (host: CorvantaBackendHost): Promise<TutorialMedia> =>
    cacheDramaTutorialMedia({ root: cacheFolder(host), fetcher: fetchTutorialFile }),
};

/**
 * The paths handed out point straight into the bundle folders, which is why superseded ones are
 * removed at the start and not on activation.
 */
export const dramaTutorial: Subject<object, typeof operations> = {
  operations,
  answer(door, host) {
    door.answer(dramaTutorialMembers, {
      getPromptCorvantaDramaTutorialMedia: host.getPromptCorvantaDramaTutorialMedia,
    });
  },
  start: { others: (host) => removeSupersededBundles(cacheFolder(host)) },
};

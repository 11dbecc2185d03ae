// The search of social platforms is not in this version. Its settings are kept for the one that has it.
import { socialSourceMembers } from "../../../bridge/channels/social-source.ts";
import { SOCIAL_SOURCE_PLUGIN_ID } from "../../../shared/skills/apps-not-included.ts";
import { refuseNotIncluded } from "../../core/not-included.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import {
  type ChinaChannelConfig,
  createDefaultChinaChannelConfig,
  readChinaChannelConfig,
  sanitizeChinaChannelConfig,
} from "./channel-config.ts";

export interface SocialSourceState {
  chinaChannelConfig: ChinaChannelConfig;
}

const operations = {
  getChinaChannelConfig: (host: CorvantaBackendHost) => sanitizeChinaChannelConfig(host.chinaChannelConfig),
};

/**
 * Saving replaces the sessions with an empty object, so their tokens stay out of the stored
 * document.
 */
export const socialSource: Subject<SocialSourceState, typeof operations> = {
  operations,
  createState: () => ({ chinaChannelConfig: createDefaultChinaChannelConfig() }),
  save: { chinaChannelConfig: ({ chinaChannelConfig }) => ({ ...chinaChannelConfig, sessions: {} }) },
  // The stored member goes through the reader, so an absent or damaged one yields the defaults.
  // Sessions are empty after a restore.
  restore(host, stored) {
    host.chinaChannelConfig = readChinaChannelConfig(stored.document.chinaChannelConfig);
  },
  // The language is handed over as a function, so it isn't fixed at the moment this answer is set
  // up.
  answer: (door, host) =>
    door.answer(
      socialSourceMembers,
      refuseNotIncluded(socialSourceMembers, SOCIAL_SOURCE_PLUGIN_ID, () => host.preferences.language),
    ),
};

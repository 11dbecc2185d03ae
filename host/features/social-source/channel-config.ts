/*
 * Turns a stored value of unknown shape into a complete config, and a config into the reduced copy
 * that the page receives. Reading starts from fresh defaults and takes over the stored members
 * that pass their check. The page's copy is computed from the config and a moment in time, so a
 * session can lapse between two calls without the config changing.
 */
import { isRecord } from "../../../shared/rules.ts";

const channels = ["bili", "xhs", "x"] as const;
type Channel = (typeof channels)[number];

interface ChannelSession {
  token: string;
  expiresAt: string;
}

/** How the search of social platforms reaches its service. Sessions live as long as the application. */
export interface ChinaChannelConfig {
  serviceBaseUrl: string | null;
  sessions: Partial<Record<Channel, ChannelSession>>;
  queuePollIntervalMs: number;
  defaultTimeoutMs: number;
}

interface ChannelAuthentication {
  authenticated: boolean;
  expiresAt?: string;
}

/** What the page may see of it: no address and no token. */
export interface PageChinaChannelConfig {
  serviceBaseUrl: null;
  xServiceConfigured: boolean;
  authenticatedChannels: Record<Channel, ChannelAuthentication>;
  queuePollIntervalMs: number;
  defaultTimeoutMs: number;
}

export const createDefaultChinaChannelConfig = (): ChinaChannelConfig => ({
  serviceBaseUrl: null,
  sessions: {},
  queuePollIntervalMs: 2_000,
  defaultTimeoutMs: 120_000,
});

/**
 * Each member falls back by itself: a stored poll interval of 0 becomes 2000 while a valid timeout
 * beside it is kept. Stored sessions are ignored, so the result starts with none.
 */
export function readChinaChannelConfig(stored: unknown): ChinaChannelConfig {
  const defaults = createDefaultChinaChannelConfig();
  const { serviceBaseUrl, queuePollIntervalMs, defaultTimeoutMs } = isRecord(stored) ? stored : {};
  return {
    ...defaults,
    serviceBaseUrl: typeof serviceBaseUrl === "string" ? serviceBaseUrl : null,
    queuePollIntervalMs: isDuration(queuePollIntervalMs) ? queuePollIntervalMs : defaults.queuePollIntervalMs,
    defaultTimeoutMs: isDuration(defaultTimeoutMs) ? defaultTimeoutMs : defaults.defaultTimeoutMs,
  };
}

/**
 * Number.isFinite doesn't convert, so the string "5" is refused along with NaN and Infinity.
 */
const isDuration = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

export function sanitizeChinaChannelConfig(config: ChinaChannelConfig, now = Date.now()): PageChinaChannelConfig {
  const { serviceBaseUrl, sessions, queuePollIntervalMs, defaultTimeoutMs } = config;
  // A session that expires exactly now no longer counts. An unreadable date parses to NaN, which
  // fails the comparison too.
  const authentication = (session?: ChannelSession): ChannelAuthentication =>
    session?.token && Date.parse(session.expiresAt) > now
      ? { authenticated: true, expiresAt: session.expiresAt }
      : { authenticated: false };
  return {
    serviceBaseUrl: null,
    xServiceConfigured: serviceBaseUrl !== null,
    authenticatedChannels: {
      bili: authentication(sessions.bili),
      xhs: authentication(sessions.xhs),
      x: authentication(sessions.x),
    },
    queuePollIntervalMs,
    defaultTimeoutMs,
  };
}

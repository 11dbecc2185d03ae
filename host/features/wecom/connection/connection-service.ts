// Turns the authorization into the snapshot that the user sees, and keeps the link of a running login.
import { isNonBlank } from "../../../../shared/rules.ts";
import { parseWecomAuthorizationUrl } from "../../../../shared/wecom/authorization-url.ts";
import { type WecomConnectionSnapshot, wecomSnapshot } from "../../../../shared/wecom/connection.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { codeOf, ensure } from "../errors.ts";
import type { WecomAuthorization, WecomConnectionStatus, WecomConnectOptions } from "./authorization.ts";
import { QR_LIFETIME_MS } from "./login-commands.ts";

interface Options {
  authorization: WecomAuthorization;
  openAuthorizationUrl(url: string): Promise<void>;
  onChange?(snapshot: WecomConnectionSnapshot): void;
}

export interface WecomConnectRequest extends WecomConnectOptions {
  onAuthorizationUrl?: ((url: string) => void) | undefined;
  /** False when nobody may be at the desk: the link is only remembered. */
  opensBrowser?: boolean | undefined;
}

export type WecomConnectionService = ReturnType<typeof createWecomConnectionService>;

export function createWecomConnectionService({ authorization, openAuthorizationUrl, onChange }: Options) {
  const connects = new SingleFlight<WecomConnectionStatus, number>();
  const linkListeners = new Set<(url: string) => void>();
  // What the user was last shown. The fresh answers of the client are held apart in lastStatus,
  // because a status may be asked for without being shown.
  let shown = wecomSnapshot("disconnected");
  let lastStatus: WecomConnectionStatus | null = null;
  /** Rises with each connect and disconnect; an older result changes nothing. */
  let generation = 0;
  let link: { url: string; expiresAt: number } | null = null;
  let opensBrowser = true;

  const isConnecting = () => shown.state === "connecting" || shown.state === "waiting";
  // A link counts only while a login runs, so a finished or failed login retires it even before it
  // expires.
  const liveLink = () => (link && isConnecting() && Date.now() < link.expiresAt ? link.url : null);
  const snapshot = (): WecomConnectionSnapshot => ({ ...shown, canOpenAuthorization: liveLink() !== null });

  // Whether the link can be opened is worked out anew for every snapshot. Its expiry alone calls
  // no onChange, so a held snapshot can be out of date.
  function show(next: WecomConnectionSnapshot): void {
    shown = next;
    onChange?.(snapshot());
  }

  async function status(): Promise<WecomConnectionStatus> {
    // Remembered before the wait, since a connect or disconnect may happen meanwhile. The caller
    // still gets the answer then, but neither lastStatus nor the shown state takes it over.
    const asked = generation;
    const answer = await authorization.status();
    if (asked === generation) lastStatus = answer;
    const next = project(answer);
    // A failed login usually leaves the client disconnected. Without this rule the next status
    // would wipe the error before the user has read it.
    const hidesFailure = next.state === "disconnected" && shown.state === "failed";
    const isNews = JSON.stringify(next) !== JSON.stringify(shown);
    // A running login owns the display, so a status asked meanwhile must not replace "connecting"
    // or "waiting".
    if (asked === generation && !connects.running(generation) && !hidesFailure && isNews) show(next);
    return answer;
  }

  async function connectOnce({ force, signal }: WecomConnectRequest): Promise<WecomConnectionStatus> {
    const own = generation;
    show(wecomSnapshot("connecting"));
    try {
      const answer = await authorization.connect({ force, signal });
      // This throws into the catch below, where the same check throws again. So an outdated login
      // ends as cancelled and never shows a failure over the newer state.
      ensure(own === generation, "WECOM_AUTH_CANCELLED");
      lastStatus = answer;
      show(project(answer));
      return answer;
    } catch (error) {
      ensure(own === generation, "WECOM_AUTH_CANCELLED");
      // An aborted signal outranks whatever error the abort caused in the client.
      const errorCode = signal?.aborted ? "WECOM_AUTH_CANCELLED" : codeOf(error, "WECOM_AUTH_FAILED");
      show({ ...wecomSnapshot("failed"), errorCode });
      throw new Error(errorCode);
    }
  }

  return {
    snapshot,
    status,
    /** What the client last said, at once. */
    async lastStatus(): Promise<WecomConnectionStatus & { accountLabel: string | undefined }> {
      const last = lastStatus ?? (await authorization.storedStatus());
      return { ...last, accountLabel: accountLabelOf(last) };
    },

    /** A later caller shares the running login and hears of its link; its signal ends only its own waiting. */
    async connect(request: WecomConnectRequest = {}): Promise<WecomConnectionStatus> {
      const { onAuthorizationUrl = () => {}, signal } = request;
      // Looked up by generation: a disconnect raises it, so a later connect starts a login of its
      // own and doesn't join the one given up.
      const running = connects.running(generation);
      linkListeners.add(onAuthorizationUrl);
      try {
        if (running) {
          const url = liveLink();
          if (url) onAuthorizationUrl(url);
          // Without a signal the second promise never settles, and the shared login alone decides.
          return await Promise.race([running, cancellationOf(signal)]);
        }
        // Raised before the run, because connectOnce takes the current generation as its own. The
        // old link goes too, or it would count as live again once "connecting" is shown.
        generation += 1;
        link = null;
        opensBrowser = request.opensBrowser ?? true;
        return await connects.run(generation, () => connectOnce(request));
      } finally {
        linkListeners.delete(onAuthorizationUrl);
      }
    },

    async disconnect(): Promise<void> {
      generation += 1;
      const own = generation;
      link = null;
      // With this gone, lastStatus() falls back to the stored status.
      lastStatus = null;
      await authorization.disconnect();
      // A connect that began during the wait has raised the generation, and its state stays.
      if (own === generation) show(wecomSnapshot("disconnected"));
    },

    /** Takes the link of the running login. */
    async authorizationUrl(url: string): Promise<void> {
      // The parsed link must equal the given text, so nothing around or inside it is quietly
      // dropped.
      ensure(parseWecomAuthorizationUrl(url) === url, "WECOM_AUTH_URL_INVALID");
      ensure(isConnecting(), "WECOM_AUTH_CANCELLED");
      // Set before show, whose snapshot reports whether there is a link to open.
      link = { url, expiresAt: Date.now() + QR_LIFETIME_MS };
      show(wecomSnapshot("waiting"));
      for (const listener of linkListeners) listener(url);
      if (opensBrowser) await openAuthorizationUrl(url);
    },

    /** Returns false when there is no live link. */
    async openAuthorization(): Promise<boolean> {
      const url = liveLink();
      if (url) await openAuthorizationUrl(url);
      return url !== null;
    },

    verifiedAccess: () => authorization.verifiedAccess(),
    storedFingerprint: () => authorization.storedFingerprint(),
    accountFingerprint: () => authorization.accountFingerprint(),
  };
}

/**
 * Rejects on abort, at once if the signal has already fired, since such a signal sends no further
 * event.
 */
const cancellationOf = (signal: AbortSignal | undefined) =>
  new Promise<never>((_, reject) => {
    const cancel = () => reject(new Error("WECOM_AUTH_CANCELLED"));
    if (signal?.aborted) cancel();
    signal?.addEventListener("abort", cancel);
  });

/**
 * Takes the first name that isn't blank, cut to 160 characters, or undefined if there is none.
 */
const firstLabel = (...names: unknown[]) => names.find(isNonBlank)?.slice(0, 160);

const accountLabelOf = ({ identity = {} }: WecomConnectionStatus) =>
  firstLabel(identity.name, identity.user_name, identity.username);

/**
 * An error code wins over the connected flag, so an answer that has both is shown as failed.
 */
function project(status: WecomConnectionStatus): WecomConnectionSnapshot {
  const { connected, identity = {}, errorCode } = status;
  if (errorCode) return { ...wecomSnapshot("failed"), errorCode };
  if (!connected) return wecomSnapshot("disconnected");
  return {
    ...wecomSnapshot("connected"),
    accountLabel: accountLabelOf(status) ?? "已授权账号",
    botLabel: firstLabel(identity.bot_name, identity.botName) ?? "企业微信机器人",
  };
}

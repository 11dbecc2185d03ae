export interface WecomConnectionSnapshot {
  /** "waiting": the authorization link is known, and the host waits for the user. */
  state: "disconnected" | "connecting" | "waiting" | "connected" | "failed";
  accountLabel: string | null;
  botLabel: string | null;
  /** A live link exists that `openWecomAuthorization` can open again. */
  canOpenAuthorization: boolean;
  errorCode: string | null;
}

/** A snapshot without names, link or error code. */
export const wecomSnapshot = (state: WecomConnectionSnapshot["state"]): WecomConnectionSnapshot => ({
  state,
  accountLabel: null,
  botLabel: null,
  canOpenAuthorization: false,
  errorCode: null,
});
